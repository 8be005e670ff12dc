import { FrameReader } from '../frame-reader'
import type { AntMessage } from './channel-messages'
import { AntMessageId } from './ids'

// Messages to and from an ANT stick are sent in frames: a start byte, length, id, data and a checksum.

const sync = AntMessageId.MESSAGE_TX_SYNC

export function encodeAntFrame({ messageId, data }: AntMessage): Uint8Array {
  const frame = [sync, data.length, messageId, ...data]
  return Uint8Array.from([...frame, frame.reduce((sum, byte) => sum ^ byte)])
}

/** Returns the message in a complete frame from the ANT stick. The checksum isn't verified, as USB has its own. */
export const decodeAntFrame = (frame: ArrayLike<number>): AntMessage => ({
  messageId: frame[2]!,
  data: Array.from(frame).slice(3, -1),
})

export class AntFrameReader extends FrameReader {
  constructor(onSkipped?: (bytes: readonly number[]) => void) {
    super({ isStart: (byte) => byte === sync, lengthOf: (_, length) => length + 4 }, onSkipped)
  }
}
