/** Describes how to find the messages (frames) of a protocol in a stream of bytes. */
export interface FrameFormat {
  isStart(byte: number): boolean
  /** Returns the length in bytes of a whole message, computed from its first two bytes. */
  lengthOf(first: number, second: number): number
}

/** Puts messages (frames) together from bytes that arrive in pieces of any size. */
export class FrameReader {
  #rest: number[] = []

  /** `onSkipped` is called with bytes that belong to no message. */
  constructor(
    private readonly format: FrameFormat,
    private readonly onSkipped: (bytes: readonly number[]) => void = () => {},
  ) {}

  take(bytes: Iterable<number>): number[][] {
    const frames: number[][] = []
    let unread = [...this.#rest, ...bytes]
    for (;;) {
      const start = unread.findIndex(this.format.isStart)
      const skipped = start < 0 ? unread : unread.slice(0, start)
      if (skipped.length > 0) this.onSkipped(skipped)
      unread = unread.slice(skipped.length)
      const length = unread.length > 1 ? this.format.lengthOf(unread[0]!, unread[1]!) : Number.POSITIVE_INFINITY
      if (unread.length < length) break
      frames.push(unread.slice(0, length))
      unread = unread.slice(length)
    }
    this.#rest = unread
    return frames
  }

  /** Drops the beginning of an unfinished message, as the device that sent it has restarted. */
  reset() {
    this.#rest = []
  }
}
