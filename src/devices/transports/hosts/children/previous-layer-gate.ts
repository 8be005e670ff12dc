/** Delays the start of a device host until the previous device layer has closed. */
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

  /** Returns true while the previous layer is closing. The host must not start then: the gate calls `start` afterwards. */
  deferWhileWaiting(): boolean {
    this.#startRequested ||= this.#waiting
    return this.#waiting
  }
}
