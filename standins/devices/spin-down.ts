/** Milliseconds that a spin-down takes where nobody waits for the rider to stop. */
export const rollingTime = 2000

/** Measures how long a trainer rolls, from when it was last fast enough until it stands. */
export class SpinDown {
  #fastAt?: number

  /** @param readySpeed In km/h. */
  constructor(private readonly readySpeed: number) {}

  /** Takes a speed, and answers the seconds once it's over. */
  take(speed: number, now = Date.now()): number | undefined {
    if (speed >= this.readySpeed) this.#fastAt = now
    return speed === 0 && this.#fastAt !== undefined ? (now - this.#fastAt) / 1000 : undefined
  }
}
