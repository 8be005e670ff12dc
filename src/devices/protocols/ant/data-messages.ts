import { readLittleEndian } from '../bytes'
import type { AntMessage } from './channel-messages'
import { antPageFormatOf } from './device-types'
import { AntMessageId } from './ids'

export interface AntDataMessage {
  readonly channel: number
  /** The first byte of the data page as received. Its highest bit may alternate, and isn't part of the page number then. */
  readonly pageNumber: number
  /** Number of the device that sent the message, if the ANT stick adds it. */
  readonly deviceNumber?: number
  readonly deviceTypeId?: number
  readonly transmissionTypeId?: number
  /** The eight bytes of the data page, beginning with its number. Bytes added by the ANT stick may follow. */
  readonly payload: readonly number[]
}

/** A message from a device, after it was decided whether its first byte is a page number. */
export interface AntParsedMessage extends AntDataMessage {
  readonly pageReading: AntPageReading
  /** Number of a data page about the device itself, such as its maker. Undefined where the first byte may be a measured value instead. */
  readonly trustedPageNumber?: number
}

export type AntPageReading = { kind: 'paged' | 'undecided'; page: number } | { kind: 'legacy' | 'noPage'; page?: undefined }

/** Value of the byte after the data page, which means that the ANT stick has added the sending device's address and nothing else. */
const hasChannelId = 0x80

/** Parses a message from the ANT stick. Returns undefined if it has no data from a device. */
export function parseAntDataMessage({ messageId, data }: AntMessage): AntDataMessage | undefined {
  const channel = data[0]!
  switch (messageId) {
    case AntMessageId.BROADCAST_DATA_0x4E:
    case AntMessageId.ACKNOWLEDGED_DATA_0x4F:
      return {
        channel,
        pageNumber: data[1]!,
        deviceNumber: data.length > 9 && data[9] === hasChannelId ? readLittleEndian(data.slice(10, 12)) : undefined,
        deviceTypeId: data[12],
        transmissionTypeId: data[13],
        payload: data.slice(1),
      }
    case AntMessageId.EXT_BROADCAST_DATA_0x5D:
    case AntMessageId.EXT_ACKNOWLEDGED_DATA_0x5E:
      return {
        channel,
        pageNumber: data[5]!,
        deviceNumber: readLittleEndian(data.slice(1, 3)),
        deviceTypeId: data[3],
        transmissionTypeId: data[4],
        payload: data.slice(5),
      }
    default:
      return undefined
  }
}

/** True when a data page may hold measured values, not only facts about the device. */
export const isMainDataPage = (reading: AntPageReading | undefined): boolean => reading?.page === undefined || reading.page < 64

/**
 * If the highest bit of a device's first byte stays the same for this many messages, the device uses the old format
 * without page numbers.
 */
const messagesUntilLegacy = 8

/**
 * Interprets the first byte of a data page. The first sensors of some types had no page numbers: this byte is a
 * measured value. Later ones change its highest bit every few messages to show that the other bits are a page number.
 */
export class AntPageToggleReader {
  #kind: 'undecided' | 'paged' | 'legacy' = 'undecided'
  #messagesWithoutToggle = 0
  #lastToggle?: number

  read(deviceType: number, byte: number): AntPageReading {
    const format = antPageFormatOf(deviceType)
    if (format === 'raw') return { kind: 'paged', page: byte }
    if (format === 'noPage') return { kind: 'noPage' }

    const toggle = byte & 0x80
    if (this.#lastToggle !== undefined && this.#lastToggle !== toggle) this.#kind = 'paged'
    else if (this.#kind === 'undecided' && ++this.#messagesWithoutToggle >= messagesUntilLegacy) this.#kind = 'legacy'
    this.#lastToggle = toggle
    return this.#kind === 'legacy' ? { kind: 'legacy' } : { kind: this.#kind, page: byte & 0x7f }
  }
}

/** Parses the messages of one ANT+ device. Some devices send as several types of sensor in turn, each with its own format of data pages. */
export class AntChannelPages {
  readonly #readers = new Map<string, AntPageToggleReader>()

  constructor(private readonly pairedDeviceTypeId: number) {}

  /** Forgets which page formats the device uses, as another device may have the same number now. */
  reset() {
    this.#readers.clear()
  }

  unpack(received: AntMessage): AntParsedMessage | undefined {
    const message = parseAntDataMessage(received)
    if (!message) return undefined
    const { deviceTypeId = this.pairedDeviceTypeId, transmissionTypeId, pageNumber } = message
    const sender = `${deviceTypeId}:${transmissionTypeId}`
    const reader = this.#readers.get(sender) ?? new AntPageToggleReader()
    this.#readers.set(sender, reader)
    const pageReading = reader.read(deviceTypeId, pageNumber)
    return { ...message, pageReading, trustedPageNumber: this.#trustedPage(deviceTypeId, pageNumber, pageReading) }
  }

  #trustedPage(deviceTypeId: number, pageNumber: number, { kind, page }: AntPageReading): number | undefined {
    if (kind !== 'paged') return undefined
    return deviceTypeId === this.pairedDeviceTypeId ? page : pageNumber
  }
}
