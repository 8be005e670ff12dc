/**
 * Delays the start of the application's programs for a radio until the previous ones have ended, as two must not use it
 * at once. Programs are replaced when another member signs in, for example.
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
