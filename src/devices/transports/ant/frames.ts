import type { AntMessage } from '../../protocols/ant/channel-messages'
import { AntMessageId } from '../../protocols/ant/ids'

// On its way to and from a stick a message stands in a frame: sync byte, length, id, data and a checksum.

const sync = AntMessageId.MESSAGE_TX_SYNC

export function encodeAntFrame({ messageId, data }: AntMessage): Uint8Array {
  const frame = [sync, data.length, messageId, ...data]
  return Uint8Array.from([...frame, frame.reduce((sum, byte) => sum ^ byte)])
}

/** The message of a whole frame. A wrong checksum is no obstacle: USB has its own. */
export const decodeAntFrame = (frame: ArrayLike<number>): AntMessage => ({
  messageId: frame[2]!,
  data: Array.from(frame).slice(3, -1),
})

/** Puts frames together from bytes that come as they like. */
export class AntFrameReader {
  #rest: number[] = []

  /** `onSkipped` hears of bytes that belong to no frame. */
  constructor(private readonly onSkipped: (bytes: readonly number[]) => void = () => {}) {}

  take(bytes: Iterable<number>): number[][] {
    const frames: number[][] = []
    let unread = [...this.#rest, ...bytes]
    for (;;) {
      const start = unread.indexOf(sync)
      const skipped = start < 0 ? unread : unread.slice(0, start)
      if (skipped.length > 0) this.onSkipped(skipped)
      unread = unread.slice(skipped.length)
      const length = unread.length > 1 ? unread[1]! + 4 : Number.POSITIVE_INFINITY
      if (unread.length < length) break
      frames.push(unread.slice(0, length))
      unread = unread.slice(length)
    }
    this.#rest = unread
    return frames
  }

  /** The stick begins anew; what it had begun to say never ends. */
  reset() {
    this.#rest = []
  }
}
