import { DateTime } from 'luxon'
import { makeAutoObservable, observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { RouteHistory } from '../kit/window-frame/route-history'
import { WelcomeViewModel } from './welcome-view-model'

const longAgo = DateTime.utc(2020)

/** Signs in a member, which opens the welcome screen. `stored` contains the member's settings. */
async function arrive(stored: Record<string, unknown>, { isNew = false, plannedOn = '', deferredPath = '', isFull = false } = {}) {
  const route = new RouteHistory('/welcome')
  const clock = new TestClock()
  const values = observable.map(stored)
  const settings = {
    loaded: true,
    load: async () => {},
    value: (key: string) => values.get(key) as any,
    async addOrUpdate(key: string, value: unknown) {
      if (isFull) throw new Error('database or disk is full')
      runInAction(() => void values.set(key, value))
    },
  }
  const current = { username: 'jane', lastAppContact: isNew ? null : longAgo }
  const members = {
    current: current as never,
    todaysDate: DateTime.utc(2026, 5, 1),
    updateAndSyncInBackground: async (changes: object) => void Object.assign(current, changes),
  }
  const planned = { load: async () => {}, entityList: plannedOn ? [{ date: DateTime.fromISO(plannedOn, { zone: 'utc' }) } as never] : [] }
  const sync = makeAutoObservable({ isPrimeSyncComplete: false as boolean | undefined, hasSuccessfulPrimeSync: false })
  const links = { deferredPath: deferredPath || undefined, clearDeferredPath: () => (links.deferredPath = undefined) }
  const welcome = new WelcomeViewModel(members, settings, planned, sync, { hasInstructionsForCurrentLanguage: false }, links, route, clock)
  await welcome.init()
  return { welcome, clock, sync, current, values, address: () => route.location.pathname }
}

const known = { previouslyShownWelcome: true }
const byPedalpick = { ...known, howWouldYouLikeToTrain: 'Pedalpick' }

test.each<[string, object, object, string]>([
  ['who has seen it before', known, {}, '/webview/career'],
  ['who has followed a link', known, { deferredPath: '/devices' }, '/devices'],
  ['who still needs an introduction', { ...known, ShowOnboardingNotification: true }, { deferredPath: '/devices' }, '/getting-started'],
  ['who lets the application choose workouts', byPedalpick, {}, '/webview/pedalpick'],
  ['who has plans for today in their time zone', byPedalpick, { plannedOn: '2026-05-01' }, '/webview/career'],
  ['who has plans for tomorrow', byPedalpick, { plannedOn: '2026-05-02' }, '/webview/pedalpick'],
])('A member %s skips the welcome screen', async (_, stored, more, target) => {
  const { welcome, address } = await arrive(stored as Record<string, unknown>, more)
  expect({ address: address(), isReady: welcome.isReady }).toEqual({ address: target, isReady: false })
})

test('A new member is welcomed, and goes on when their data has arrived or takes too long', async () => {
  for (const wait of ['sync', 'time'] as const) {
    const { welcome, clock, sync, current, values, address } = await arrive({}, { isNew: true })
    runInAction(() => (sync.isPrimeSyncComplete = wait === 'sync'))
    expect({ isReady: welcome.isReady, address: address() }).toEqual({ isReady: true, address: '/welcome' })
    runInAction(() => (sync.isPrimeSyncComplete = false))
    await welcome.getStarted()
    expect({ address: address(), values: values.get('calendarShowIntro') }).toEqual({ address: '/welcome', values: true })
    expect(current).toMatchObject({ isWorkoutTextHidden: true, lastAppContact: expect.any(DateTime) })
    if (wait === 'sync') runInAction(() => (sync.isPrimeSyncComplete = true))
    else clock.pass(60_000)
    expect(address()).toBe('/webview/career')
  }
})

test('The screen says that the sync is complete only if it has succeeded', async () => {
  const { welcome, sync } = await arrive({}, { isNew: true })
  runInAction(() => (sync.isPrimeSyncComplete = true))
  expect(welcome.isSyncComplete).toBe(false)
  runInAction(() => (sync.hasSuccessfulPrimeSync = true))
  expect(welcome.isSyncComplete).toBe(true)
})

test("A full disk doesn't keep members at the welcome screen", async () => {
  const { welcome, sync, address } = await arrive({}, { isNew: true, isFull: true })
  runInAction(() => (sync.isPrimeSyncComplete = true))
  await welcome.getStarted()
  expect(address()).toBe('/webview/career')
})
