import { afterEach, beforeEach, expect, test } from 'vitest'
import type { SwitchChange } from '../../standins/web-service/switches'
import { serviceForTests } from '../../standins/web-service/test-client'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import type { HttpClient } from './http/client'
import { type DeviceNetwork, OnlineService } from './online'
import { ServerJudge } from './server-judge'
import { clientFor } from './test-client'

const requests: string[] = []
const { running } = serviceForTests({ log: (line) => requests.push(line) })
const pings = () => requests.filter((line) => line.includes('/v1/ping')).length

let clock: TestClock
let bus: MessageBus
let judge: ServerJudge
/** The HTTP client of a window. */
let client: HttpClient
let online: OnlineService
let changes: unknown[]

/** Starts the services that decide whether the web service can be reached. `get` replaces the main process's HTTP requests. */
function start({ get, address = running().url, network }: { get?: HttpClient['get']; address?: string; network?: DeviceNetwork } = {}) {
  judge = new ServerJudge(get ? { get } : clientFor(address), bus, clock)
  judge.init()
  client = clientFor(address)
  online = new OnlineService(client, { get: () => address }, bus, network)
  online.init()
}

beforeEach(() => {
  clock = new TestClock()
  bus = new MessageBus()
  changes = []
  bus.subscribe(MessageType.TrackedAction, ({ value }) => changes.push(value))
  requests.length = 0
})
afterEach(() => {
  online.dispose()
  judge.dispose()
  expect(clock.waiting).toBe(0)
  running().set({ offline: false, fail: null, page: null, stopped: false })
})

const ask = () => client.get('v1/trainers', { uncached: true }).catch(() => {})

test.each<[string, SwitchChange]>([
  ['no-answer', { offline: true }],
  ['sniffer-5xx', { fail: { status: 503 } }],
  ['sniffer-403-stopped', { stopped: true }],
  ['sniffer-page', { page: {} }],
])('After the sign "%s", the service counts as offline in all processes until a ping succeeds', async (trigger, fault) => {
  start()
  const other = new OnlineService(clientFor(running().url), { get: () => running().url }, bus)
  other.init()
  running().set(fault)
  await ask()
  await expect.poll(() => [online.isOnline, other.isOnline]).toEqual([false, false])
  const before = pings()
  clock.pass(1200)
  await expect.poll(() => pings()).toBe(before + 1)
  running().set({ offline: false, fail: null, page: null, stopped: false })
  await expect.poll(() => clock.pass(100) ?? online.isOnline).toBe(true)
  expect(other.isOnline).toBe(true)
  other.dispose()
  expect(changes).toMatchObject([
    { action: 'ServerIsAvailableChanged', value: { serverIsAvailable: false, trigger } },
    { value: { serverIsAvailable: true, trigger: 'ping', timeInPreviousStateMs: expect.any(Number) } },
  ])
})

test('A service that fails for one request only counts as online', async () => {
  start()
  running().set({ fail: { status: 504, path: 'v1/trainers' } })
  await ask()
  await expect.poll(pings).toBe(1)
  expect({ confirmServerIsAvailable: await online.confirmServerIsAvailable('test'), changes }).toEqual({
    confirmServerIsAvailable: true,
    changes: [],
  })
})

test('A service that refuses pings counts as offline, even if other requests succeed', async () => {
  start()
  running().set({ fail: { status: 503, path: 'v1/ping' } })
  expect(await online.confirmServerIsAvailable('test')).toBe(false)
  await ask()
  expect({ isOnline: online.isOnline, changesCount: changes.length }).toEqual({ isOnline: false, changesCount: 1 })
})

test('A service that answers other requests counts as online, even if the ping gets no answer', async () => {
  const failures: ((error: Error) => void)[] = []
  start({ get: () => new Promise((_, reject) => failures.push(reject)) })
  const confirmed = online.confirmServerIsAvailable('test')
  await ask()
  expect(await confirmed).toBe(true)
  failures[0]!(new Error('No answer within 20 seconds'))
  await new Promise((resolve) => setTimeout(resolve))
  expect({ isOnline: online.isOnline, changes }).toEqual({ isOnline: true, changes: [] })

  // When no other request is answered either, a ping without an answer shows that the web service is offline.
  const unanswered = online.confirmServerIsAvailable('test')
  failures[1]!(new Error('No answer within 20 seconds'))
  expect({ unanswered: await unanswered, isOnline: online.isOnline }).toEqual({ unanswered: false, isOnline: false })
  await ask()
  expect({ isOnline: online.isOnline, changesCount: changes.length }).toEqual({ isOnline: true, changesCount: 2 })
})

test("A ping that is stuck doesn't block the next one", async () => {
  let asked = 0
  const get = () => (++asked === 1 ? new Promise(() => {}) : Promise.resolve({ status: 200 }))
  start({ get: get as HttpClient['get'] })
  const confirmed = online.confirmServerIsAvailable('test')
  void online.confirmServerIsAvailable('test')
  expect(asked).toBe(1)
  clock.pass(5000)
  expect({ confirmed: await confirmed, asked }).toEqual({ confirmed: true, asked: 2 })
})

test('Refused requests and server errors count as answers, and the service is checked after sleep or on activation', async () => {
  start()
  await ask()
  running().set({ fail: { status: 500 } })
  await ask()
  expect({ isOnline: online.isOnline, pings: pings() }).toEqual({ isOnline: true, pings: 0 })
  expect(await online.confirmServerIsAvailable('test')).toBe(true)
  running().set({ offline: true })
  await bus.publish({ type: MessageType.PowerMonitor, event: 'resume' })
  await expect.poll(() => online.isOnline).toBe(false)
  running().set({ offline: false })
  await bus.publish({ type: MessageType.AppActivated })
  await expect.poll(() => online.isOnline).toBe(true)
})

test.each([
  ['the administrator ends it', () => online.setServerIsAvailableDebug(false)],
  ['they sign out', () => bus.publish({ type: MessageType.RequestLogout })],
])('An administrator can simulate an unreachable service, and neither pings nor responses end it until %s', async (_, end) => {
  start()
  online.setServerIsAvailableDebug(true)
  expect({
    isOnline: online.isOnline,
    waiting: clock.waiting,
    confirmServerIsAvailable: await online.confirmServerIsAvailable('web-ping'),
  }).toEqual({ isOnline: false, waiting: 0, confirmServerIsAvailable: false })
  await ask()
  expect({ isOnline: online.isOnline, requests }).toEqual({ isOnline: false, requests: [] })
  void end()
  await ask()
  expect({ isOnline: online.isOnline, requestsCount: requests.length }).toEqual({ isOnline: true, requestsCount: 1 })
})

test('Without a network, only a service on this computer can be reached', () => {
  let tell = () => {}
  const onChange = (listener: () => void) => {
    tell = listener
    return () => {}
  }
  const network = { isConnected: false, onChange }
  start({ network })
  expect(online.isOnline).toBe(true)
  online.dispose()
  judge.dispose()
  start({ address: 'https://service.invalid/', network })
  expect({ deviceIsOnline: online.deviceIsOnline, isOnline: online.isOnline }).toEqual({ deviceIsOnline: false, isOnline: false })
  network.isConnected = true
  tell()
  expect(online.isOnline).toBe(true)
})
