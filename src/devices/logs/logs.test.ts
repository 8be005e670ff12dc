/*
 * Runs the device traffic logs from the bus down to an in-memory disk. A published message becomes
 * a line, SupplementalLogFile collects lines until 200 ms have passed on the test clock, and
 * `append` puts the batch into `files`. The registry is asked over the same bus which paths are
 * still in use. The tests share module variables that are set up anew before each test. Time moves
 * only with `clock.pass`, but writes end in promises, so results on the disk have to be polled or
 * awaited.
 */
import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { beforeEach, expect, test } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { TestClock } from '../../core/clock'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import type { MemberSettingService } from '../../members/member-settings'
import { AntMessageLog } from './ant-message-log'
import { BleMessageLog } from './ble-message-log'
import { DeviceLogsInUseRegistry } from './logs-in-use'
import { HardwareTransportType, SupplementalLogFile } from './supplemental-log-file'

/** The text of each written log file, by its path. */
let files: Map<string, string>
/** The simulated disk writes files only when this promise has settled. */
let disk: Promise<void>
let clock: TestClock
let bus: MessageBus
let file: SupplementalLogFile
/**
 * Observable because SupplementalLogFile closes its file in a MobX reaction to the member and the
 * setting. With a plain object, a change of member would go unnoticed. It is one object for all
 * tests, so `beforeEach` has to reset it.
 */
const state = observable({ memberId: 7, isRecording: true })

beforeEach(() => {
  files = new Map()
  disk = Promise.resolve()
  clock = new TestClock(Date.UTC(2026, 4, 1))
  bus = new MessageBus()
  runInAction(() => Object.assign(state, { memberId: 7, isRecording: true }))
  // Waits for `disk` before it touches `files`, so a test that swaps in a pending promise holds
  // back all writes. Even with a settled promise nothing is written synchronously.
  const append = async (path: string, text: string) => {
    await disk
    files.set(path, (files.get(path) ?? '') + text)
  }
  const settings = {
    // A getter, so that each read reaches the observable state and is tracked. A copied value
    // would stay at 7.
    get memberId() {
      return state.memberId
    },
    // Gives the same answer for whatever setting key is asked for.
    value: () => state.isRecording,
  } as Partial<MemberSettingService> as MemberSettingService
  const registry = new DeviceLogsInUseRegistry(bus)
  // Without this subscription nothing would answer `pathsInUse`.
  registry.answerArchiveRequests()
  const log = new TaggedLogger('', { log: () => {} })
  const radio = { name: 'ant', transport: HardwareTransportType.Ant }
  file = new SupplementalLogFile(radio, { append } as never, settings, registry, clock, log, bus)
  new AntMessageLog(file, bus, clock).start()
})

/**
 * Doesn't wait for the publishing to end. The tests rely on the line being taken before the next
 * statement runs, for example before the member changes.
 */
const hear = (...data: number[]) => void bus.publish({ type: MessageType.UsbManagerAntMessage, data })
/**
 * The `wait` option makes `publish` resolve to the reply, which here comes only after pending
 * releases have settled.
 */
const pathsInUse = async () => (await bus.publish({ type: MessageType.RequestDeviceLogsInUse }, { wait: {} })).paths
const written = () => [...files.values()]

test('messages from and to the ANT stick are written to the member’s log', async () => {
  hear(0xa4, 3, 0x40, 0, 0x46, 0, 0xa1)
  void bus.publish({
    type: MessageType.UsbManagerWriteBulk,
    messages: [
      { messageId: 0x4f, data: [1, 0xaa] },
      { messageId: 0x4e, data: [2] },
    ],
  })
  // Even the first line of the file, queued as soon as the file is opened, is missing here, as
  // appending runs in a promise.
  expect(files.size).toBe(0)
  clock.pass(200)
  const time = '00008A9614A7DE08'
  // The leading 0 is the number of the ANT transport. The received message is logged as its third
  // byte, 40, followed by all seven bytes. The sent ones are logged as message ID and data, so
  // 0x4f with [1, 0xaa] gives 4F01AA. All three share one time, because a line is complete before
  // it waits for the flush.
  await expect.poll(written).toEqual([`0\n${time}\t00\t40A40340004600A1\n${time}\t01\t4F01AA\n${time}\t03\t4E02\n`])
  expect([...files.keys()][0]).toMatch(/^log\/ant\/ant_\d+_7\.log$/)
})

test('messages from and to Bluetooth devices are logged, also services that arrive as a reply', async () => {
  const lines: string[] = []
  // Takes a plain object in place of a log file, so lines arrive here at once, without batching or
  // a disk.
  new BleMessageLog({ isEnabled: true, write: (line) => lines.push(line) }, bus, clock).start()
  const deviceIdentifier = 'C0-00'
  const serviceUuid = '00001826-0000-1000-8000-00805f9b34fb'
  const characteristicUuid = '00002ad9-0000-1000-8000-00805f9b34fb'
  const unknown = '0000ffff-0000-1000-8000-00805f9b34fb'
  const place = { deviceIdentifier, serviceUuid, characteristicUuid }
  // Both characteristics are reported as found, but the expected lines contain only the first one.
  const found = [characteristicUuid, unknown].map((uuid) => ({ uuid, serviceUuid, properties: [] }))
  bus.subscribe(MessageType.BleChildDeviceDiscoverServicesAndCharacteristics, (_, reply) =>
    reply?.({
      type: MessageType.BleChildDeviceOnDiscoverServicesAndCharacteristics,
      deviceIdentifier,
      services: [{ uuid: serviceUuid }],
      characteristics: found,
    }),
  )
  const advertisement = { localName: 'Trainer', serviceUuids: [] }
  // Has to come first: the later messages carry only the device identifier, yet their lines start
  // with the name `Trainer` from this advertisement.
  await bus.publish({ type: MessageType.BleChildDiscover, peripheral: { id: deviceIdentifier, advertisement } })
  await bus.publish({ type: MessageType.BleChildDeviceDiscoverServicesAndCharacteristics, deviceIdentifier }, { wait: {} })
  await bus.publish({ type: MessageType.BleChildDeviceCharacteristicWrite, ...place, data: [5, 200, 0], withoutResponse: false })
  // This and the next message have the same type. `isNotification` alone decides between
  // `characteristicNotify` and `characteristicRead`.
  await bus.publish({ type: MessageType.BleChildDeviceOnCharacteristicRead, ...place, data: [128, 5, 1], isNotification: true })
  await bus.publish({ type: MessageType.BleChildDeviceOnCharacteristicRead, ...place, data: [7], isNotification: false })
  const time = DateTime.fromMillis(clock.now()).toISO()
  expect(lines).toEqual(
    [
      'received advertisingData',
      `serviceDiscover ${serviceUuid}`,
      `characteristicDiscover ${characteristicUuid}`,
      `characteristicWrite with response ${characteristicUuid}: [5,200,0]`,
      `characteristicNotify ${characteristicUuid}: [128,5,1]`,
      `characteristicRead ${characteristicUuid}: [7]`,
    ].map((event) => `${time}\tTrainer ${event}`),
  )
})

test('nothing is logged unless the member’s setting allows it, and each member has separate files', async () => {
  runInAction(() => (state.isRecording = false))
  // This message is dropped, not kept for later. Otherwise the file of member 7 would have one
  // more line.
  hear(1, 2, 3)
  runInAction(() => (state.isRecording = true))
  hear(1, 2, 3)
  // The change closes the file of member 7 and flushes its waiting line without the timer. The
  // next message then opens a file for member 8.
  runInAction(() => (state.memberId = 8))
  hear(1, 2, 3)
  clock.pass(200)
  // The third part of a path such as `log/ant/ant_123_7.log` is `7.log`. A text of two lines
  // splits into three pieces, as it ends with a line break.
  await expect
    .poll(() => [...files].map(([path, text]) => [path.split('_')[2], text.split('\n').length]))
    .toEqual([
      ['7.log', 3],
      ['8.log', 3],
    ])
})

test('a log can be archived once its last line is written, and a full log is followed by a new file', async () => {
  let finish = () => {}
  disk = new Promise((resolve) => (finish = resolve))
  // A single line above the limit of 5,242,880 characters. The size is counted when text is
  // queued, so the flush closes this file while the disk is still blocked.
  file.write('-'.repeat(6_000_000))
  clock.pass(200)
  hear(1, 2, 3)
  const inUse = pathsInUse()
  // The 20 ms are real time, not that of the test clock. The request must still be pending, as the
  // full file waits for its writes.
  expect(await Promise.race([inUse, new Promise((resolve) => setTimeout(resolve, 20, 'waits'))])).toBe('waits')
  finish()
  const paths = await inUse
  // A Map keeps the order of insertion, and writes run one after another, so the full file comes
  // first.
  const [full, next] = files.keys()
  expect(paths).toEqual([next])
  expect(files.get(full!)!.length).toBeGreaterThan(5_242_880)
  // Closing flushes the line that still waits for its timer, and the path is released only after
  // that write. The following request therefore finds nothing in use.
  void bus.publish({ type: MessageType.RequestCompleteLogs })
  expect(await pathsInUse()).toEqual([])
})
