import { readLittleEndian } from '../bytes'
import type { AntMessage } from './channel-messages'
import { antPageFormatOf } from './device-types'
import { AntMessageId } from './ids'

export interface AntDataMessage {
  readonly channel: number
  /** The page's first byte as received, including a toggle bit. */
  readonly pageNumber: number
  /** The sender's device number, if the stick adds it. */
  readonly deviceNumber?: number
  readonly deviceTypeId?: number
  readonly transmissionTypeId?: number
  /** The eight bytes of the page, beginning with its number. Bytes added by the stick may follow. */
  readonly payload: readonly number[]
}

/** A message whose page number has been interpreted. */
export interface AntParsedMessage extends AntDataMessage {
  readonly pageReading: AntPageReading
  /** Number of a page about the device itself. Undefined where the byte may be a measured value. */
  readonly trustedPageNumber?: number
}

export type AntPageReading = { kind: 'paged' | 'undecided'; page: number } | { kind: 'legacy' | 'noPage'; page?: undefined }

/** Flag after the page: the stick has added the sender's address and nothing else. */
const hasChannelId = 0x80

/** Parses a message from the stick. Returns undefined if it has no data from a device. */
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

/** True when the page may hold measured values. */
export const isMainDataPage = (reading: AntPageReading | undefined): boolean => reading?.page === undefined || reading.page < 64

/** A sender that hasn't toggled its highest bit within this many messages uses the old format without pages. */
const messagesUntilLegacy = 8

/**
 * Interprets the first byte of a page. The first sensors of some types had no page numbers: this byte is a measured
 * value. Later ones toggle its highest bit every few messages to show that the other bits are a page number.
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

/** Parses the messages of one device. Some devices send as several types of sensor in turn, each with its own page format. */
export class AntChannelPages {
  readonly #readers = new Map<string, AntPageToggleReader>()

  constructor(private readonly pairedDeviceTypeId: number) {}

  /** Forgets the page formats, as another device may use the same number now. */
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
