import { fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { BusValueConsumer } from '../../../../core/bus/bus-values'
import { MessageBus } from '../../../../core/bus/message-bus'
import { TestClock } from '../../../../core/clock'
import { type Config, config } from '../../../../core/config'
import { TaggedLogger } from '../../../../core/logging/tagged-logger'
import { createExitLatch, stopWithEscalation, watchForkedChildEnd, watchSpawnedChildEnd } from './child-end'
import { ChildProcessRegistry } from './child-process-registry'
import { deviceServiceProgram, EmbeddedDeviceProcess } from './embedded-device-process'
import { PreviousLayerGate } from './previous-layer-gate'

const folder = mkdtempSync(join(tmpdir(), 'gf-children-'))
beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterAll(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

function program(name: string, code: string) {
  const path = join(folder, `${name}.js`)
  writeFileSync(path, code)
  return path
}

test('a child that ignores the first signal is killed', async () => {
  const child = spawn(process.execPath, ['-e', 'process.on("SIGTERM", () => {}); setInterval(() => {}, 9); console.log("up")'])
  await once(child.stdout, 'data')
  const { exited, markExited } = createExitLatch()
  child.once('exit', markExited)
  const clock = new TestClock()
  const log = vi.fn()
  const stopped = stopWithEscalation(exited, (signal) => child.kill(signal), log, undefined, clock)
  clock.pass(5000)
  await stopped
  expect({ signalCode: child.signalCode, logCalls: log.mock.calls }).toEqual({
    signalCode: 'SIGKILL',
    logCalls: [['child still running 5000 ms after SIGTERM; sending SIGKILL']],
  })
})

test('a child that survives all signals is given up after ten seconds', async () => {
  const clock = new TestClock()
  const log = vi.fn()
  const kill = vi.fn(() => {
    throw new Error('not permitted')
  })
  const stopped = stopWithEscalation(new Promise(() => {}), kill, log, 'SIGINT', clock)
  clock.pass(5000)
  await vi.waitFor(() => expect(kill).toHaveBeenCalledTimes(2))
  clock.pass(5000)
  await stopped
  expect(log).toHaveBeenLastCalledWith('child still running 5000 ms after SIGKILL; giving up on its exit')
})

test('the end of a child process is reported, whatever the reason', async () => {
  const heard: unknown[] = []
  const onEnd = (how: string, why?: unknown) => heard.push([how, why instanceof Error ? 'error' : why])
  const spawned = spawn(process.execPath, ['-e', 'process.exit(3)'])
  watchSpawnedChildEnd(spawned, 'ant', onEnd)
  await once(spawned, 'close')
  watchSpawnedChildEnd(spawn(join(folder, 'none')), 'ble', onEnd)
  const forked = fork(program('hangs up', 'process.disconnect(); setTimeout(() => {}, 50)'))
  watchForkedChildEnd(forked, 'usb', onEnd)
  await once(forked, 'close')
  expect(heard).toEqual([
    ['ant exit', 3],
    ['ant close', 3],
    ['ble could not start', 'error'],
    ['ble close', -2],
    ['usb disconnect', undefined],
    ['usb exit', 0],
    ['usb close', 0],
  ])
})

test('a host starts its next child process when all earlier ones have ended', async () => {
  const clock = new TestClock()
  const registry = new ChildProcessRegistry(200, () => {}, clock)
  const start = vi.fn()
  expect(registry.startAfterAllExit(start)).toBe(false)

  const polite = { kill: vi.fn() }
  const deaf = { kill: vi.fn(() => registry.exited(deaf!)) }
  for (const child of [polite, deaf]) registry.add(child!)
  for (const child of [polite, deaf]) registry.stop(child!)
  expect({ isStopping: registry.isStopping(polite!), startAfterAllExit: registry.startAfterAllExit(start) }).toEqual({
    isStopping: true,
    startAfterAllExit: true,
  })
  registry.exited(polite!)
  await new Promise(setImmediate)
  clock.pass(200)
  await vi.waitFor(() => expect(start).toHaveBeenCalledTimes(1))
  expect([polite!.kill.mock.calls, deaf!.kill.mock.calls]).toEqual([[], [['SIGINT']]])

  const stubborn = { kill: vi.fn() }
  registry.add(stubborn)
  registry.startAfterAllExit(start)
  const retired = registry.retireAll()
  for (const wait of [200, 5000, 5000]) {
    clock.pass(wait)
    await new Promise(setImmediate)
  }
  await retired
  expect({ isStopping: registry.isStopping(stubborn), startCallsCount: start.mock.calls.length }).toEqual({
    isStopping: true,
    startCallsCount: 1,
  })
})

test('a device layer starts when the previous one has closed, even if that failed', async () => {
  const start = vi.fn()
  let fail = (_: Error) => {}
  const gate = new PreviousLayerGate(new Promise((_, reject) => (fail = reject)), start)
  expect([gate.deferWhileWaiting(), gate.deferWhileWaiting()]).toEqual([true, true])
  fail(new Error('stuck'))
  await vi.waitFor(() => expect(start).toHaveBeenCalledTimes(1))
  expect([gate.deferWhileWaiting(), new PreviousLayerGate(undefined, start).deferWhileWaiting()]).toEqual([false, false])
})

test('the device service announces its port, is restarted three times, then stays down', async () => {
  const service = program(
    'service',
    `require('node:fs').appendFileSync(${JSON.stringify(join(folder, 'starts'))}, process.argv.slice(2).join(' ') + '\\n')
     console.log('Server started at 127.0.0.1:' + process.pid)
     process.stdin.on('end', () => process.exit()).resume()`,
  )
  const bus = new MessageBus()
  const ports: number[] = []
  new BusValueConsumer('WebSocketPort', bus).whenValue((port) => ports.push(port))
  const lines: string[] = []
  const log = new TaggedLogger('EmbeddedDeviceProcess', { log: () => {} })
  log.log = (line) => void lines.push(String(line))
  const clock = new TestClock()
  const build: Config = { ...config, channel: 'Development', version: '1.2.3.4', gitCommitHash: 'abc' }
  const device = new EmbeddedDeviceProcess(bus, log, '/data', service, clock, build)

  device.start({ disableBluetooth: true, disableAntDongleDetection: false, pipedDeviceNetworks: 'ant' })
  for (const [crash, delay] of [1000, 2000, 4000, 0].entries()) {
    await expect.poll(() => ports).toHaveLength(crash + 1)
    process.kill(ports.at(-1)!, 'SIGKILL')
    await expect.poll(() => lines).toHaveLength(crash + 1)
    clock.pass(delay)
  }
  const died = 'Service process exited (code null, signal SIGKILL)'
  expect(lines.splice(0)).toEqual([
    `${died}; restarting in 1000ms, restart 1 of 3`,
    `${died}; restarting in 2000ms, restart 2 of 3`,
    `${died}; restarting in 4000ms, restart 3 of 3`,
    `${died}; not restarting after 3 restarts within 10 minutes`,
  ])
  expect({ isStarted: device.isStarted, waiting: clock.waiting }).toEqual({ isStarted: false, waiting: 0 })

  device.start({ disableBluetooth: false, disableAntDongleDetection: true })
  await expect.poll(() => ports).toHaveLength(5)
  await device.stop()
  expect(lines).toEqual(['Service process exited (code null, signal SIGTERM) after close'])
  const always = '--verbose --dataDirectory /data --version 1.2.3.4 --channel Development --gitCommit abc'
  const starts = readFileSync(join(folder, 'starts'), 'utf8').split('\n')
  expect([starts[0], starts[4]]).toEqual([`${always} --disableBluetooth --pipe:ant`, `${always} --disableAntDongleDetection`])
})

test('when the member changes, the device service restarts after its previous process has ended', async () => {
  const notes = join(folder, 'notes')
  const service = program(
    'slow',
    `const note = (text) => require('node:fs').appendFileSync(${JSON.stringify(notes)}, text)
     note('starts ')
     process.on('SIGTERM', () => setTimeout(() => process.exit(note('ends ')), 100))
     console.log('Server started at 127.0.0.1:' + process.pid)
     process.stdin.on('end', () => process.exit()).resume()`,
  )
  const bus = new MessageBus()
  const device = new EmbeddedDeviceProcess(bus, new TaggedLogger('', { log: () => {} }), '/data', service)
  const ports = new Set<number>()
  new BusValueConsumer('WebSocketPort', bus).whenValue((port) => ports.add(port))
  const start = (disableBluetooth: boolean) => device.start({ disableBluetooth, disableAntDongleDetection: false })
  start(true)
  await expect.poll(() => ports.size).toBe(1)
  start(true)
  start(false)
  await expect.poll(() => ports.size).toBe(2)
  await device.stop()
  expect({ readFileSync: readFileSync(notes, 'utf8'), isStarted: device.isStarted }).toEqual({
    readFileSync: 'starts ends starts ends ',
    isStarted: false,
  })
})

test('the device service is part of the build, except on Linux', () => {
  expect(deviceServiceProgram('/app', 'linux', true, '/other')).toBeUndefined()
  expect(deviceServiceProgram('/app', 'linux', false, '/other')).toBe('/other')
  expect(deviceServiceProgram('/app', 'win32', true, undefined)).toBe('/app/EmbeddedDeviceService/Windows/GlimmerFenn.Embedded.Windows.exe')
})
