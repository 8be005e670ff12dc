import { afterEach, beforeEach, expect, test } from 'vitest'
import type { SwitchChange } from '../../standins/web-service/switches'
import { serviceForTests } from '../../standins/web-service/test-client'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import { trackedAction } from '../core/tracked-action'
import type { HttpClient } from './http/client'
import { type DeviceNetwork, OnlineService } from './online'
import { clientFor } from './test-client'

const requests: string[] = []
const { running } = serviceForTests({ log: (line) => requests.push(line) })
const pings = () => requests.filter((line) => line.includes('/v1/ping')).length

let clock: TestClock
let bus: MessageBus
let client: HttpClient
let online: OnlineService
let changes: unknown[]

function start(address = running().url, network?: DeviceNetwork) {
  client = clientFor(address)
  online = new OnlineService(client, { get: () => address }, bus, network, clock)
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
  expect(clock.waiting).toBe(0)
  running().set({ offline: false, fail: null, stopped: false })
})

const ask = () => client.get('v1/trainers', { uncached: true }).catch(() => {})

test.each<[string, SwitchChange]>([
  ['no-answer', { offline: true }],
  ['sniffer-5xx', { fail: { status: 503 } }],
  ['sniffer-403-stopped', { stopped: true }],
])('%s: the service is away until a ping reaches it', async (trigger, fault) => {
  start()
  running().set(fault)
  await ask()
  await expect.poll(() => online.isOnline).toBe(false)
  await expect.poll(() => clock.waiting).toBe(1)
  const before = pings()
  clock.pass(1200)
  await expect.poll(() => pings()).toBe(before + 1)
  await expect.poll(() => clock.waiting).toBe(1)
  running().set({ offline: false, fail: null, stopped: false })
  clock.pass(1300)
  await expect.poll(() => online.isOnline).toBe(true)
  expect(changes).toMatchObject([
    { action: 'ServerIsAvailableChanged', value: { serverIsAvailable: false, trigger } },
    { value: { serverIsAvailable: true, trigger: 'ping', timeInPreviousStateMs: 2500 } },
  ])
})

test('what another window finds out is confirmed here', async () => {
  start()
  running().set({ offline: true })
  await bus.publish(trackedAction('ServerIsAvailableChanged', { serverIsAvailable: false }))
  await expect.poll(() => online.isOnline).toBe(false)
  expect(changes).toMatchObject([{}, { value: { trigger: 'other-window' } }])
})

test('a refused request and a server error are answers; waking up and coming to the front ask at once', async () => {
  start()
  await ask()
  running().set({ fail: { status: 500, path: 'v1/trainers' } })
  await ask()
  expect([online.isOnline, pings()]).toEqual([true, 0])
  running().set({ offline: true })
  await bus.publish({ type: MessageType.PowerMonitor, event: 'resume' })
  await expect.poll(() => online.isOnline).toBe(false)
  running().set({ offline: false })
  await bus.publish({ type: MessageType.AppActivated })
  await expect.poll(() => online.isOnline).toBe(true)
})

test('an administrator can have the service away, and no ping brings it back', async () => {
  start()
  online.setServerIsAvailableDebug(true)
  expect([online.isOnline, clock.waiting, await online.confirmServerIsAvailable('web-ping')]).toEqual([false, 0, false])
  online.setServerIsAvailableDebug(false)
  expect(online.isOnline).toBe(true)
})

test('without a network only a service on this computer can be reached', () => {
  let tell = () => {}
  const onChange = (listener: () => void) => {
    tell = listener
    return () => {}
  }
  const network = { isConnected: false, onChange }
  start(undefined, network)
  expect(online.isOnline).toBe(true)
  online.dispose()
  start('https://service.invalid/', network)
  expect([online.deviceIsOnline, online.isOnline]).toEqual([false, false])
  network.isConnected = true
  tell()
  expect(online.isOnline).toBe(true)
})
