/*
 * Runs the logger against a real temporary folder and message bus, then reads the files back to
 * check their names, lines and order. Each test gets a new folder, bus and logger, but they share
 * the `onFailure` mock, which is therefore reset. The clock stands still, so expected times are
 * exact and file ids can't rely on time passing. A test has to call `init` before any line reaches
 * a file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { filesUnder } from '../../platform/node/files'
import { MessageBus } from '../bus/message-bus'
import { MessageType } from '../bus/message-type'
import { TestClock } from '../clock'
import { NodeFileSystem } from '../files/node-file-system'
import type { SystemInfoProvider } from '../system-info'
import { FileLogger } from './file-logger'
import { newTickId, parseLogFilePath } from './log-files'

let root: string
let bus: MessageBus
let logger: FileLogger
const onFailure = vi.fn()

beforeEach(() => {
  onFailure.mockReset()
  root = mkdtempSync(join(tmpdir(), 'gf-log-'))
  bus = new MessageBus()
  const systemInfo = {
    appChannel: 'Beta',
    gitCommitHash: 'abc',
    systemLocale: 'en-US',
    deviceName: 'cellar\n\tbike',
    deviceIdiom: 'Desktop',
    os: '6.1',
    osVersion: 'Linux 6.1 x64',
    platform: 'Node 20',
    appVersion: '1.2.3.4',
    timezone: 'Europe/Rome',
  } as SystemInfoProvider
  logger = new FileLogger(
    systemInfo,
    bus,
    new NodeFileSystem(filesUnder(root)),
    onFailure,
    new TestClock(new Date(2026, 2, 14, 14, 5, 9, 123).getTime()),
  )
})
afterEach(() => rmSync(root, { recursive: true }))

/**
 * Sorted by name, which needn't be the order of creation: ids from the same millisecond can wrap
 * round to a lower number.
 */
const files = () => readdirSync(join(root, 'log')).sort()
const lines = (file: string) => readFileSync(join(root, 'log', file), 'utf8').split('\n')
/**
 * Drops the header and the empty text after the last line break, then the columns for time and
 * thread. What remains is the tag and the message, like "Ride one".
 */
const messages = (file: string) =>
  lines(file)
    .slice(1, -1)
    .map((line) => line.split('\t').slice(2).join(' '))
/**
 * Cuts from the first character that isn't a digit, so "123_42.log" and "123.log" both give "123".
 */
const idOf = (file = '') => file.replace(/\D.*/, '')
const say = (message: string, indexWithLogEntries: boolean | null = null) =>
  bus.publish({ type: MessageType.WriteLog, tag: 'Ride', message, indexWithLogEntries })

test('Each line is written at once, after a header about the build and the computer', () => {
  // There is no current file before `init`, so this line is dropped rather than kept for later.
  void say('too early')
  logger.init()
  void say('one', true)
  void say('two\nlines', false)
  const time = '03/14/2026 02:05:09.123 PM\t(Thread 1)'
  // The marks stand for the three values of `indexWithLogEntries`: "?" for null, "+" for true, "-"
  // for false. Only header values have their line breaks and tabs replaced; a message keeps its
  // own, so "two\nlines" takes up two lines. Nothing is awaited before reading, which proves that
  // the lines are written during `publish`.
  expect(lines(files()[0]!)).toEqual([
    `? ${time}\tFileLogger\tchannel:Beta, commit:abc, culture:en-US;en-US, device:cellar[nl][tab]bike; Desktop, os:6.1, osVersion:Linux 6.1 x64, platform:Node 20, version:1.2.3.4, timezone:Europe/Rome`,
    `+ ${time}\tRide\tone`,
    `- ${time}\tRide\ttwo`,
    'lines',
    '',
  ])
})

test("A member's logs begin with the launch and end with the sign-out, and each file names the next", async () => {
  logger.init()
  const launch = idOf(files()[0])
  await bus.publish({ type: MessageType.LocaleChanged, locale: 'fr-FR' })
  await bus.publish({ type: MessageType.DidLogin, id: 42 })
  const [inUse] = logger.namesInUse()
  const ride = idOf(inUse)
  await say('pedalling')
  // The new file stays with member 42: the logger goes by its current file and ignores the 7 in
  // the message.
  await bus.publish({ type: MessageType.StartNewLogFile, memberId: 7 })
  const evening = idOf(logger.namesInUse()[0])
  await bus.publish({ type: MessageType.RequestLogout })
  const after = idOf(logger.namesInUse()[0])

  // Sign-in renames the launch file, which had no member yet. After sign-out the new file has none
  // again, while the evening file keeps its 42.
  expect(files()).toEqual([`${launch}_42.log`, `${ride}_42.log`, `${evening}_42.log`, `${after}.log`].sort())
  expect(messages(`${launch}_42.log`)).toEqual([
    'FileLogger Locale changed from en-US to fr-FR',
    `FileLogger Logging will continue in log file ${ride}`,
  ])
  expect(lines(`${ride}_42.log`)[0]).toContain('culture:en-US;fr-FR')
  expect(messages(`${ride}_42.log`)).toEqual([
    `FileLogger Logging continued from log file ${launch}`,
    'Ride pedalling',
    `FileLogger Logging will continue in log file ${evening}`,
  ])

  const inUseAnswer = await bus.publish({ type: MessageType.RequestAppLogsInUse }, { wait: {} })
  expect(inUseAnswer).toEqual({ type: MessageType.AppLogsInUse, names: [`${after}.log`] })
  // Subscribes before the request is published, or the answer could be missed. The file in use is
  // left out of it.
  const heard = new Promise((resolve) =>
    bus.subscribe(MessageType.CompleteLogs, ({ logs }) => resolve(logs.map(({ name }) => name).sort())),
  )
  await bus.publish({ type: MessageType.RequestCompleteLogs })
  expect(await heard).toEqual([launch, ride, evening].sort())
})

test('A full file is followed by a single new one', () => {
  logger.init()
  // The text alone has the maximum size, so the line's prefix takes the file past it. The size is
  // checked after writing: the long line stays whole in the first file, and "next" goes to the
  // second.
  logger.writeLogLine('Ride', 'x'.repeat(5_242_880))
  logger.writeLogLine('Ride', 'next')
  expect(files()).toHaveLength(2)
  expect(messages(logger.namesInUse()[0]!).at(-1)).toBe('Ride next')
})

test("Up to 500 lines that can't be written are kept and written later, and logging never throws", () => {
  // A file in place of the folder makes each attempt to open the log fail until it's removed.
  writeFileSync(join(root, 'log'), 'where the folder should be')
  // Logs from within the failure callback, as a crash reporter might. This must not call
  // `onFailure` again.
  onFailure.mockImplementation(() => logger.writeLogLine('Crash', 'reported'))
  logger.init()
  // With "reported" already waiting, these 500 lines make 501. The limit is 500, so the oldest,
  // "reported", is discarded and later counted in the `LogDrop` line.
  for (let i = 1; i < 501; i++) logger.writeLogLine('Ride', `${i}`)
  expect(onFailure).toHaveBeenCalledTimes(1)

  rmSync(join(root, 'log'))
  logger.writeLogLine('Ride', 'at last')
  const written = messages(files()[0]!)
  expect(written.slice(0, 3)).toEqual(['LogDrop 1 log line discarded, could not be written', 'Ride 1', 'Ride 2'])
  expect(written.slice(-2)).toEqual(['Ride 500', 'Ride at last'])
})

test("When the first log file can't be renamed at sign-in, it keeps its name and the sign-in succeeds", async () => {
  logger.init()
  const [launch = ''] = files()
  // A file can't be renamed to the name of an existing folder, so this one blocks the launch
  // file's new name.
  mkdirSync(join(root, 'log', `${idOf(launch)}_42.log`, 'in the way'), { recursive: true })
  await bus.publish({ type: MessageType.DidLogin, id: 42 })
  expect(onFailure).toHaveBeenCalledTimes(1)
  expect(messages(logger.namesInUse()[0]!)).toHaveLength(1)
  expect(files()).toContain(launch)
})

test('Ids that are made in the same millisecond differ', () => {
  // The last five digits tell the ids apart. After 99999 they wrap round to 10000 instead of
  // carrying into the digits before, and the third id moves on to 10001.
  const ids = [newTickId(0, () => 0.99999), newTickId(0, () => 0.99999), newTickId(0, () => 0)]
  expect(ids).toEqual(['6213559680000099999', '6213559680000010000', '6213559680000010001'])
})

// The type joins the subfolder and the file name's prefix, as in "ble/bluegiga", but isn't doubled
// when both are the same, as in "ant".
test.each([
  ['/data/log/123_7.log', { name: '123', partition: '7', type: undefined }],
  ['C:\\data\\log\\123.log', { name: '123', partition: undefined, type: undefined }],
  ['/data/log/ant/ant_123.log', { name: '123', partition: undefined, type: 'ant' }],
  ['/data/log/ble/bluegiga_123_7.log', { name: '123', partition: '7', type: 'ble/bluegiga' }],
])('The path %s is parsed into its id, member and type', (path, log) => {
  expect(parseLogFilePath(path)).toEqual({ ...log, path })
})
