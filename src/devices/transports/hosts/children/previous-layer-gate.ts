/** Keeps a device host from starting while the layer before it still closes. */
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

  /** True: don't start now, the host starts by itself when the other layer has closed. */
  deferWhileWaiting(): boolean {
    this.#startRequested ||= this.#waiting
    return this.#waiting
  }
}
