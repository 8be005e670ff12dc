/** Milliseconds that a simulated spin-down takes when it doesn't wait for the rider to stop. */
export const rollingTime = 2000

/** Measures how long a trainer rolls out: from the last moment at which it was fast enough until it stands still. */
export class SpinDown {
  #fastAt?: number

  /** @param readySpeed Speed in km/h from which the trainer may roll out. */
  constructor(private readonly readySpeed: number) {}

  /** Handles a new speed. Returns the measured seconds once the trainer stands still. */
  take(speed: number, now = Date.now()): number | undefined {
    if (speed >= this.readySpeed) this.#fastAt = now
    return speed === 0 && this.#fastAt !== undefined ? (now - this.#fastAt) / 1000 : undefined
  }
}
