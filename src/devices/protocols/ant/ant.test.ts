import { expect, test } from 'vitest'
import { AntDeviceType } from '../../../domain/devices/identity'
import { toHexString } from '../bytes'
import { type AntMessage, channelMessages } from './channel-messages'
import { AntChannelPages, isMainDataPage, parseAntDataMessage } from './data-messages'
import { antChannelPeriodForDeviceType } from './device-types'
import { AntMessageId, AntResponseEventCode, nameOfAntNumber } from './ids'

const strap = { deviceNumber: 0x1234, deviceTypeId: AntDeviceType.HeartRate_0x78, transmissionTypeId: 1 }

test.each<[AntMessage, id: number, bytes: string]>([
  [channelMessages.id(3, strap), 0x51, '03 34 12 78 01'],
  [channelMessages.id(3, strap, true), 0x51, '03 34 12 f8 01'],
  [channelMessages.period(3, 8070), 0x43, '03 86 1f'],
  [channelMessages.assign(3, 0, 0), 0x42, '03 00 00'],
  [channelMessages.assignForSearch(0, 0x40, 0), 0x42, '00 40 00 01'],
  [channelMessages.tellSenders(0), 0x66, '00 01'],
])('the message %o has the right bytes', ({ messageId, data }, id, bytes) =>
  expect({ messageId, toHexString: toHexString(data) }).toEqual({ messageId: id, toHexString: bytes }),
)

const page = [16, 1, 255, 90, 250, 0, 250, 0]

test.each<[string, number, number[], (number | undefined)[]]>([
  ['without its sender', 0x4e, [0, ...page], [0, 16, undefined, undefined, undefined]],
  ['with its sender', 0x4e, [1, ...page, 0x80, 0x39, 0x30, 11, 5], [1, 16, 12345, 11, 5]],
  ['with more than its sender', 0x4f, [1, ...page, 0xc0, 0x39, 0x30, 11, 5], [1, 16, undefined, 11, 5]],
  ['with its sender in front', 0x5d, [1, 0x39, 0x30, 11, 5, ...page], [1, 16, 12345, 11, 5]],
])('a page %s is parsed', (_, messageId, data, fields) => {
  const { channel, pageNumber, deviceNumber, deviceTypeId, transmissionTypeId, payload } = parseAntDataMessage({ messageId, data })!
  expect([channel, pageNumber, deviceNumber, deviceTypeId, transmissionTypeId]).toEqual(fields)
  expect(payload.slice(0, 8)).toEqual(page)
})

test('messages about a channel’s state are not parsed as data', () => {
  expect(parseAntDataMessage({ messageId: 0x40, data: [0, 1, 8] })).toBeUndefined()
})

/** Each entry has the first byte of an ANT+ data page, how the application interprets it, and the page number if it's certain. */
test.each<[string, sender: number, [byte: number, kind: string, trusted?: number][]]>([
  [
    'a strap with pages',
    0x78,
    [
      [0x84, 'undecided'],
      [0x04, 'paged', 4],
      [0x04, 'paged', 4],
    ],
  ],
  ['a strap without', 0x78, [...Array(7).fill([0x04, 'undecided']), [0x04, 'legacy'], [0x84, 'paged', 4]]],
  ['a power meter on the same number', 0x0b, [[0x90, 'paged', 0x90]]],
  ['a speed and cadence sensor', 0x79, [[0x52, 'noPage']]],
])('the page numbers of %s are interpreted', (_, sender, messages) => {
  const pages = new AntChannelPages(AntDeviceType.HeartRate_0x78)
  const read = messages.map(([byte]) => {
    const message = pages.unpack({ messageId: 0x4e, data: [1, byte, 0, 0, 0, 0, 0, 0, 0, 0x80, 1, 0, sender, 1] })!
    return [byte, message.pageReading.kind, message.trustedPageNumber]
  })
  expect(read).toEqual(messages.map(([byte, kind, trusted]) => [byte, kind, trusted]))
})

test('only pages below 64 have measured values', () => {
  expect(
    [{ kind: 'noPage' }, { kind: 'paged', page: 4 }, { kind: 'paged', page: 82 }].map((reading) => isMainDataPage(reading as any)),
  ).toEqual([true, true, false])
})

test('log lines name message numbers, and unknown device types have no channel period', () => {
  expect([nameOfAntNumber(AntMessageId, 0x4b), nameOfAntNumber(AntResponseEventCode, 0)]).toEqual([
    'OPEN_CHANNEL_0x4B (hex 4b)',
    'NO_EVENT_0x00 (hex 0)',
  ])
  expect(() => antChannelPeriodForDeviceType(24)).toThrow('Device type is not supported: 24 (hex 18)')
})
