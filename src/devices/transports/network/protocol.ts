import { bleUuidToBytes, toFullBleUuid } from '../../protocols/gatt/uuid'

// Protocol of trainers in the local network, which send the same values as over Bluetooth, but over TCP. Each message has a header of six
// bytes, with the high byte first: version, type, sequence number, response code, length of the body (two bytes).

export enum WftnpMessageType {
  DiscoverServices = 1,
  DiscoverCharacteristics = 2,
  ReadCharacteristic = 3,
  WriteCharacteristic = 4,
  EnableCharacteristicNotifications = 5,
  CharacteristicNotification = 6,
}

export enum WftnpResponseCode {
  Success = 0,
  UnknownMessageType = 1,
  Error = 2,
  ServiceNotFound = 3,
  CharacteristicNotFound = 4,
  CharacteristicOperationNotSupported = 5,
  CharacteristicWriteFailed = 6,
  UnknownProtocolVersion = 7,
}

/** A message about one Bluetooth characteristic of the trainer, whose UUID is at the start of the body. No other messages are used. */
export interface WftnpMessage {
  readonly type: number
  readonly sequence: number
  readonly responseCode: number
  readonly characteristicUuid: string
  readonly value: Uint8Array
}

const version = 1
const headLength = 6
const uuidLength = 16
/** Longest plausible body of a message in bytes. A larger length means that these bytes aren't the start of a message. */
const longestBody = 1024

export function encodeWftnp(type: WftnpMessageType, sequence: number, characteristicUuid: string, value: Iterable<number>): Uint8Array {
  const body = [...bleUuidToBytes(characteristicUuid), ...value]
  return Uint8Array.from([version, type, sequence, WftnpResponseCode.Success, body.length >> 8, body.length & 0xff, ...body])
}

/** Puts messages together from bytes that arrive in pieces of any size. */
export class WftnpReader {
  #unread: number[] = []

  constructor(private readonly log: (line: string) => void) {}

  take(bytes: Iterable<number>): WftnpMessage[] {
    this.#unread.push(...bytes)
    const messages: WftnpMessage[] = []
    while (this.#unread.length >= headLength) {
      const [, type, sequence, responseCode, high, low] = this.#unread as [number, number, number, number, number, number]
      const length = high * 256 + low
      if (length > longestBody) {
        this.log(`WFTNP message body length ${length} is implausible, resetting stream`)
        this.#unread = []
        break
      }
      if (this.#unread.length < headLength + length) break
      const body = this.#unread.splice(0, headLength + length).slice(headLength)
      // Some answers of the trainer have no body, only a response code.
      const characteristicUuid = body.length >= uuidLength ? toFullBleUuid(body.slice(0, uuidLength)) : ''
      messages.push({ type, sequence, responseCode, characteristicUuid, value: Uint8Array.from(body.slice(uuidLength)) })
    }
    return messages
  }
}
