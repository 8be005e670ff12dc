/** How the frames of a protocol are told apart. */
export interface FrameFormat {
  isStart(byte: number): boolean
  /** Of the whole frame, which its first two bytes tell. */
  lengthOf(first: number, second: number): number
}

/** Puts frames together from bytes that come as they like. */
export class FrameReader {
  #rest: number[] = []

  /** `onSkipped` hears of bytes that belong to no frame. */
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

  /** The other side begins anew; what it had begun to say never ends. */
  reset() {
    this.#rest = []
  }
}
