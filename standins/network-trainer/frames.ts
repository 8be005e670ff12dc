/**
 * A message between applications and a trainer in the network. It begins with version, kind, sequence number, result, and the length of the
 * body in two bytes, the higher one first.
 */
export interface Frame {
  version: number
  kind: number
  /** Sequence number. An answer has the number of its request. */
  sequence: number
  body: Buffer
}

export const kind = { write: 4, enableNotifications: 5, notification: 6 } as const

export const result = {
  success: 0,
  unknownKind: 1,
  error: 2,
  unknownCharacteristic: 4,
  notSupported: 5,
  writeFailed: 6,
  unknownVersion: 7,
} as const
export type Result = (typeof result)[keyof typeof result]

const headerLength = 6
const longestBody = 1024

export function encode(kind: number, sequence: number, result: Result, body: Buffer): Buffer {
  return Buffer.concat([Buffer.from([1, kind, sequence, result, body.length >> 8, body.length & 0xff]), body])
}

/** Cuts the bytes that arrive over the network into messages. Throws when they don't follow the protocol. */
export class FrameReader {
  #unread = Buffer.alloc(0)

  read(bytes: Buffer): Frame[] {
    const frames: Frame[] = []
    this.#unread = Buffer.concat([this.#unread, bytes])
    while (this.#unread.length >= headerLength) {
      const length = this.#unread.readUInt16BE(4)
      if (length > longestBody) throw new Error(`No message is ${length} bytes long`)
      const end = headerLength + length
      if (this.#unread.length < end) break
      const [version, kind, sequence] = this.#unread as Iterable<number> as [number, number, number]
      const body = this.#unread.subarray(headerLength, end)
      this.#unread = this.#unread.subarray(end)
      frames.push({ version, kind, sequence, body })
    }
    return frames
  }
}
