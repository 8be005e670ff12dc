import { closeSync, mkdtempSync, openSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { TestClock } from '../../../core/clock'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { NativeCommand } from '../native/protocol'
import { MainNativeSession, sessionProgram } from './native-session-host'

/**
 * Source code of a program that simulates the native session program. It prints the bytes of a "write" command, reports
 * each other command, and crashes at "forget".
 */
const program = `#!${process.execPath}
const lines = require('node:readline').createInterface(process.stdin)
lines.on('line', (line) => {
  const command = JSON.parse(line)
  process.stdout.write(command.type === 'write' ? Buffer.from(command.data) : JSON.stringify({ type: 'heard', command }) + '\\n')
  if (command.type === 'forget') process.exit(7)
  if (command.type === 'stop') process.exit()
}).on('close', () => process.exit())
`

let folder: string
let files: { program: string; resources: string; tapes: string }
let bus: MessageBus
let clock: TestClock
let host: MainNativeSession
/** Events that the windows receive from the simulated session program, without its reports of the commands that it has received. */
let events: any[]
/** Commands that the simulated session program has received. */
let heard: any[]
let actions: unknown[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'session-'))
  files = { program: join(folder, 'program'), resources: '/resources', tapes: '/data/ble-tapes' }
  writeFileSync(files.program, program, { mode: 0o755 })
  bus = new MessageBus()
  clock = new TestClock()
  events = []
  heard = []
  actions = []
  bus.subscribe(MessageType.NativeSessionEvent, ({ event }: any) =>
    event.type === 'heard' ? heard.push(event.command) : events.push(event),
  )
  bus.subscribe(MessageType.TrackedAction, ({ value }) => actions.push(value))
  const log = new TaggedLogger('', { log: () => {} })
  log.log = vi.fn()
  host = new MainNativeSession(bus, log, files, undefined, clock)
})
afterEach(async () => {
  await host.close()
  rmSync(folder, { recursive: true })
})

const start = () => void bus.publish({ type: MessageType.NativeSessionStart })
const tell = (...commands: object[]) => {
  for (const command of commands) void bus.publish({ type: MessageType.NativeSessionCommand, command: command as NativeCommand })
}
const say = (text: string) => tell({ type: 'write', data: [...Buffer.from(text)] })
const line = (event: object) => `${JSON.stringify(event)}\n`

const radioIsOff = { type: 'state', state: 'poweredOff' }
const stickIsGone = { type: 'ant-state', state: 'unavailable', isAvailable: false }
const spawned = { type: 'ant-session-spawned' }

test('a crashed program restarts after 5 s, and receives its earlier settings again', async () => {
  start()
  const riderConfig = { type: 'set-user-config', wheelCircumferenceMm: 2096, userWeightKg: 73 }
  const scan = { type: 'start-scan', serviceUuids: [] }
  const meter = { type: 'ant-set-user-config', id: 'ant:11:1', wheelCircumferenceMeters: 2, riderWeightKg: 75 }
  const offset = { type: 'ant-set-calibration-offset', id: 'ant:11:1', offset: 512 }
  tell({ type: 'stop-scan' }, riderConfig, scan)
  const requests = [
    { type: 'ant-start' },
    meter,
    { ...meter, wheelCircumferenceMeters: 2.1, riderWeightKg: null },
    { ...meter, wheelCircumferenceMeters: null, riderWeightKg: 76 },
    // The session program refuses this command.
    { ...meter, wheelCircumferenceMeters: 9 },
    offset,
    { ...offset, id: 'ant:11:2' },
    { type: 'ant-forget', id: 'ant:11:2' },
    { type: 'ant-start-search' },
  ]
  requests.forEach((command, i) => {
    tell({ ...command, requestId: i + 1 })
    say(line({ type: 'ant-reply', requestId: i + 1, error: i === 4 ? 'refused' : null }))
  })
  say(['a', 'b', 'c'].map((id) => line({ type: 'snapshot', id, state: 'connected' })).join('') + line({ type: 'disconnected', id: 'b' }))
  await expect.poll(() => events.at(-1)).toEqual({ type: 'disconnected', id: 'b' })
  const [arm] = heard
  expect(arm).toEqual({ type: 'capture-arm', dir: '/data/ble-tapes', sessionId: arm.sessionId, generation: 1, appVersion: arm.appVersion })

  events = []
  heard = []
  tell({ type: 'forget', deviceId: 'other' })
  const lost = ['a', 'c'].map((id) => ({ type: 'disconnected', id, origin: 'native' }))
  const ended = [...lost, radioIsOff, { ...stickIsGone, origin: 'supervisor' }]
  await expect.poll(() => events).toEqual(ended)
  expect(actions).toEqual([{ action: 'NativeSessionUnexpectedExit', value: { message: 'native ble exit', value: 7 } }])
  heard = []
  await new Promise(setImmediate)
  clock.pass(5000)
  await expect.poll(() => heard.at(-1)?.type).toBe('ant-start-search')
  expect(events.slice(ended.length)).toEqual([spawned])
  const again = [
    { type: 'ant-start' },
    { ...meter, wheelCircumferenceMeters: 2.1, riderWeightKg: 76 },
    offset,
    { type: 'ant-start-search' },
  ]
  expect(heard).toEqual([{ ...arm, generation: 2 }, riderConfig, scan, ...again.map((command) => ({ ...command, requestId: 0 }))])

  // Since the session program's restart no device has been found again, so none is reported as lost when it crashes once more.
  events = []
  tell({ type: 'forget', deviceId: 'other' })
  await expect.poll(() => events).toEqual(ended.slice(lost.length))
})

test('events are assembled from pieces, in their order, and other lines are ignored', async () => {
  start()
  const state = { type: 'state', state: 'poweredOn' }
  const log = { type: 'log', message: '\u2028é' }
  const bytes = [...Buffer.from(`${line(state)}${line(log)}\r\n\nno JSON\nnull\n[]\n{"type":5}\n${line({ type: 'new' })}`)]
  const middle = bytes.indexOf(0xc3) + 1
  tell({ type: 'write', data: bytes.slice(0, middle) })
  await expect.poll(() => events.at(-1)).toEqual(state)
  tell({ type: 'write', data: bytes.slice(middle) })
  await expect.poll(() => events.at(-1)).toEqual({ type: 'new' })
  expect(events).toEqual([spawned, state, log, { type: 'new' }])
  // A window that opens later also sends the start command, and is told the last known state of the Bluetooth adapter.
  start()
  expect(events.at(-1)).toEqual(state)
})

test('without the program each command for a device fails at once', async () => {
  rmSync(files.program)
  start()
  start()
  expect(actions).toEqual([{ action: 'NativeSessionBinaryMissing', value: { binaryPath: files.program } }])
  expect(events.splice(0)).toEqual([radioIsOff, radioIsOff])
  tell({ type: 'ant-start', requestId: 1 }, { type: 'connect', deviceId: 'a' }, { type: 'disconnect', deviceId: 'a' })
  expect(events).toEqual([
    { type: 'ant-reply', requestId: 1, error: 'native session unavailable' },
    { type: 'disconnected', id: 'a', origin: 'unknown-device' },
  ])
})

test.runIf(process.platform === 'linux')('a program that cannot start, as its file is still being written, is retried', async () => {
  const writer = openSync(files.program, 'r+')
  start()
  await expect.poll(() => events.at(-1)).toEqual({ ...stickIsGone, origin: 'supervisor' })
  closeSync(writer)
  clock.pass(5000)
  await expect.poll(() => heard).toMatchObject([{ type: 'capture-arm' }])
})

test('each ride gets its own recording', async () => {
  start()
  void bus.publish({ type: MessageType.WorkoutRecordProcessingComplete })
  void bus.publish({ type: MessageType.BleChildCaptureIntent, op: 'remove', id: 'a' })
  await expect.poll(() => heard.length).toBe(3)
  expect(heard.map(({ type, generation, op, id }) => [type, generation ?? op, id])).toEqual([
    ['capture-arm', 1, undefined],
    ['capture-arm', 2, undefined],
    ['capture-intent', 'remove', 'a'],
  ])
})

test.each([
  ['darwin', true, '/other', '/app/gf-ble-desktop'],
  ['win32', true, undefined, '/app/gf-ble-desktop.exe'],
  ['win32', false, undefined, '/app/libs/gfble/win32/x64/gf-ble-desktop.exe'],
  ['linux', false, '/other', '/other'],
] as const)('on %s, in a release (%s) that is told %s, the program is %s', (platform, isRelease, other, path) =>
  expect(sessionProgram('/app', platform, isRelease, other)).toBe(path),
)
