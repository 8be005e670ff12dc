import { readLittleEndian } from '../bytes'
import type { AntMessage } from './channel-messages'
import { antPageFormatOf } from './device-types'
import { AntMessageId } from './ids'

export interface AntDataMessage {
  readonly channel: number
  /** As received. */
  readonly pageNumber: number
  /** The sender's, where the stick tells it. */
  readonly deviceNumber?: number
  readonly deviceTypeId?: number
  readonly transmissionTypeId?: number
  /** The eight bytes of the page, its number first. What the stick has added may follow. */
  readonly payload: readonly number[]
}

/** A message with what its page number is worth. */
export interface AntParsedMessage extends AntDataMessage {
  readonly pageReading: AntPageReading
  /** For pages that tell of the device. Undefined where the byte may be a measured value. */
  readonly trustedPageNumber?: number
}

export type AntPageReading = { kind: 'paged' | 'undecided'; page: number } | { kind: 'legacy' | 'noPage'; page?: undefined }

/** Behind the page, when the stick tells the channel id and nothing else. */
const hasChannelId = 0x80

/** Undefined for messages without data of a device. */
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

/** May the bytes of the page be measured values? */
export const isMainDataPage = (reading: AntPageReading | undefined): boolean => reading?.page === undefined || reading.page < 64

/** A sender that hasn't turned its highest bit within so many messages never will. */
const messagesUntilLegacy = 8

/**
 * The first sensors of some kinds had no pages: their first byte is a measured value. Later ones turn the highest bit of it
 * every few messages, to tell that the others are a page's number.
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

/** Reads the messages of one device. Some send as several kinds of sensor in turn. */
export class AntChannelPages {
  readonly #readers = new Map<string, AntPageToggleReader>()

  constructor(private readonly pairedDeviceTypeId: number) {}

  /** Another device may have taken the number since. */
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
