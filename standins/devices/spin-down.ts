/** How long, in milliseconds, the wheel rolls on in a simulated calibration that doesn't wait for the rider to stop. */
export const rollingTime = 2000

/**
 * Calibrates a simulated trainer by measuring how long its wheel rolls on: from the last moment at which it was fast enough until it stands
 * still.
 */
export class SpinDown {
  #fastAt?: number

  /** @param readySpeed Speed in km/h that the wheel must have before the calibration can begin. */
  constructor(private readonly readySpeed: number) {}

  /** Takes the wheel's current speed. Returns how many seconds the wheel rolled on, once it stands still. */
  take(speed: number, now = Date.now()): number | undefined {
    if (speed >= this.readySpeed) this.#fastAt = now
    return speed === 0 && this.#fastAt !== undefined ? (now - this.#fastAt) / 1000 : undefined
  }
}
