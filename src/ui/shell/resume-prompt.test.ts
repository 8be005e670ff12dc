import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { SimpleEmitter } from '../../core/simple-emitter'
import { ModalStore } from '../kit/modal/modal-store'
import { RouteHistory } from '../kit/window-frame/route-history'
import { ResumePrompt } from './resume-prompt'

const settled = () => new Promise((resolve) => setImmediate(resolve))

function open(path = '/webview/calendar') {
  const settings = observable.map<string, string | null>({ crashedRideId: null })
  const modals = new ModalStore()
  const route = new RouteHistory(path)
  const presented = vi.fn()
  const clear = async () => runInAction(() => void settings.set('crashedRideId', null))
  const deleted = new SimpleEmitter<string[]>()
  const prompt = new ResumePrompt(
    { value: (key: string) => settings.get(key) as any, clearCrashedRide: clear, markCrashedRidePresented: presented },
    { current: { id: 7 } as any },
    async (id) => (id === 'gone' ? undefined : { name: 'Hill Repeats' }),
    (listener) => deleted.subscribe(listener),
    route,
    modals,
    () => false,
    { logWithIndexing: (...line: unknown[]) => expect.fail(line.join(' ')) } as any,
  )
  prompt.init()
  const offer = async (id: string) => {
    runInAction(() => settings.set('crashedRideId', id))
    await settled()
  }
  const shown = () => modals.config?.basicModalProps
  return { settings, deleted, modals, route, presented, offer, shown }
}

test('An interrupted ride is offered by its name after other dialogs have closed, and opens in the player', async () => {
  const { modals, route, presented, offer, shown } = open('/welcome')
  await offer('ride')
  expect(modals.isShown).toBe(false)
  modals.openModal({ basicModalProps: { title: 'Another' } })
  route.push('/webview/career')
  await settled()
  expect({ title: shown()?.title, presentedCalls: presented.mock.calls }).toEqual({ title: 'Another', presentedCalls: [] })
  modals.closeModal()
  expect(shown()?.text).toContain('pick up Hill Repeats where you left off')
  expect(presented).toHaveBeenCalledWith('ride')
  shown()!.primaryButton!.onClick()
  await settled()
  expect({ pathname: route.location.pathname, isShown: modals.isShown }).toEqual({ pathname: '/workoutplayer/ride', isShown: false })
})

test.each(['Close', 'Escape', 'a deletion of the ride'])("After %s the question isn't asked again", async (answer) => {
  const { settings, deleted, modals, route, offer, shown } = open()
  await offer('ride')
  if (answer === 'Close') shown()!.secondaryButton!.onClick()
  else if (answer !== 'Escape') deleted.emit(['another', 'ride'])
  else modals.config!.onDismiss!()
  route.push('/devices')
  await settled()
  expect({ settings: settings.get('crashedRideId'), isShown: modals.isShown }).toEqual({ settings: null, isShown: false })
})

test("A ride that no longer exists isn't offered", async () => {
  const { settings, modals, offer } = open()
  await offer('gone')
  expect({ settings: settings.get('crashedRideId'), isShown: modals.isShown }).toEqual({ settings: null, isShown: false })
})
