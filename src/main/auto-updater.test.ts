import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { type Message, MessageType } from '../core/bus/message-type'
import { TestClock } from '../core/clock'
import { TaggedLogger } from '../core/logging/tagged-logger'
import type { Updater } from '../platform/main/updater'
import type { Computer } from '../platform/node/computer'
import { AutoUpdater, isOsSupportedByFutureUpdates } from './auto-updater'

const hour = 3_600_000

function setUp() {
  const bus = new MessageBus()
  const clock = new TestClock()
  const source = Object.assign(new EventEmitter(), {
    check: vi.fn(async () => {}),
    quitAndInstall: vi.fn(async (_: boolean) => {}),
    setChannel: vi.fn(),
  })
  const quit = vi.fn(async () => true)
  const idle = { seconds: 0 }
  const log = new TaggedLogger('', { log: () => {} })
  const updater = new AutoUpdater(log, source as unknown as Updater, bus, { idleSeconds: () => idle.seconds }, { quit }, false, clock)
  const said: string[] = []
  for (const type of [MessageType.PowerSavingStart, MessageType.PowerSavingStop]) bus.subscribe(type, () => said.push(type))
  const ride = (workoutId: number | null) =>
    bus.publish({ type: MessageType.RideIsLoaded, workoutId, workoutRecordId: null, workoutName: null } as Message)
  return { bus, clock, source, quit, idle, updater, said, ride }
}

test('a check for updates that a ride has deferred runs half an hour after the ride', async () => {
  const { clock, source, updater, ride } = setUp()
  await ride(7)
  await updater.checkForUpdates()
  await ride(null)
  clock.pass(0.5 * hour - 1)
  expect(source.check).not.toHaveBeenCalled()
  clock.pass(1)
  expect(source.check).toHaveBeenCalledTimes(1)
  source.emit('none')
  await new Promise(setImmediate)
  clock.pass(24 * hour)
  expect(source.check).toHaveBeenCalledTimes(2)
})

test('the application restarts into an update after four idle hours', async () => {
  const { bus, clock, source, idle, updater, said } = setUp()
  idle.seconds = 3 * 3600
  source.emit('downloaded')
  expect(await bus.publish({ type: MessageType.IsUpdateReady }, { wait: {} })).toMatchObject({ isReady: true })
  clock.pass(hour - 1)
  expect(source.quitAndInstall).not.toHaveBeenCalled()
  idle.seconds = 4 * 3600
  clock.pass(1)
  expect(source.quitAndInstall.mock.calls).toEqual([[true]])
  expect({ isInstallPending: updater.isInstallPending, said }).toEqual({ isInstallPending: true, said: [MessageType.PowerSavingStart] })
  clock.pass(5 * 60_000)
  expect({ isInstallPending: updater.isInstallPending, said }).toEqual({
    isInstallPending: false,
    said: [MessageType.PowerSavingStart, MessageType.PowerSavingStop],
  })
})

test.each([
  [300, 14_100],
  [14_350, 60],
])('after %i idle seconds the next attempt to restart comes %i seconds later', async (seconds, delay) => {
  const { bus, clock, source, idle, ride } = setUp()
  idle.seconds = seconds
  source.emit('downloaded')
  idle.seconds = 20_000
  clock.pass(delay * 1000 - 1)
  expect(source.quitAndInstall).not.toHaveBeenCalled()
  await ride(7)
  clock.pass(1)
  await bus.publish({ type: MessageType.RestartAndUpdate })
  expect(source.quitAndInstall).not.toHaveBeenCalled()
  await ride(null)
  clock.pass(0.5 * hour)
  expect(source.quitAndInstall).toHaveBeenCalledTimes(1)
})

test('a restart that the member asks for happens at once and only once, but never during a ride', async () => {
  const { bus, source, ride } = setUp()
  const click = () => bus.publish({ type: MessageType.RestartAndUpdate })
  source.emit('downloaded')
  await ride(7)
  await click()
  expect(source.quitAndInstall).not.toHaveBeenCalled()
  await ride(null)
  await click()
  await click()
  expect(source.quitAndInstall.mock.calls).toEqual([[true]])
})

test('closing the last window installs the update, and the application quits even if that fails', async () => {
  const { source, quit, updater } = setUp()
  source.emit('downloaded')
  await updater.silentUpdateQuit()
  expect({ quitAndInstallCalls: source.quitAndInstall.mock.calls, quitCallsCount: quit.mock.calls.length }).toEqual({
    quitAndInstallCalls: [[false]],
    quitCallsCount: 0,
  })
  source.quitAndInstall.mockRejectedValueOnce(new Error('disk full'))
  await updater.silentUpdateQuit()
  expect(quit).toHaveBeenCalledTimes(1)
})

test.each([
  ['win32', '10.0.19045', 'x64', undefined, true],
  ['win32', '6.1.7601', 'x64', undefined, false],
  ['win32', '10.0.19045', 'ia32', undefined, false],
  ['win32', '10.0.19045', 'ia32', 'AMD64', true],
  ['darwin', '19.6.0', 'x64', undefined, false],
  ['darwin', '20.1.0', 'arm64', undefined, true],
  ['linux', 'unknown', 'x64', undefined, true],
])('%s %s %s (%s) can run future versions: %s', (platform, release, architecture, wow64, supported) => {
  expect(isOsSupportedByFutureUpdates({ platform, release, architecture } as Computer, wow64)).toBe(supported)
})
