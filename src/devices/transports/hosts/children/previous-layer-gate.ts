/**
 * When another member signs in, other programs may control the radios. This class delays their start until the previous
 * ones have ended.
 */
export class PreviousLayerGate {
  #waiting = false
  #startRequested = false

  constructor(previousClosed: Promise<unknown> | undefined, start: () => void) {
    if (!previousClosed) return
    this.#waiting = true
    const open = () => {
      this.#waiting = false
      if (this.#startRequested) start()
      this.#startRequested = false
    }
    previousClosed.then(open, open)
  }

  /**
   * Returns true while the previous programs are still ending. The caller must not start its program then: this class
   * calls `start` afterwards.
   */
  deferWhileWaiting(): boolean {
    this.#startRequested ||= this.#waiting
    return this.#waiting
  }
}
