/** A Kalman filter: estimates a nearly constant value from inaccurate measurements. */
export class KalmanFilter {
  #estimate: number | null = null
  #covariance = 0

  constructor(
    /** How much the true value is expected to change between measurements. Higher numbers make the estimate follow changes faster. */
    public processNoise: number,
    /** How inaccurate a measurement is expected to be. Higher numbers give a single measurement less weight. */
    readonly measurementNoise: number,
  ) {}

  filter(measurement: number): number {
    if (this.#estimate === null) {
      this.#covariance = this.measurementNoise
      return (this.#estimate = measurement)
    }
    const covariance = this.#covariance + this.processNoise
    const gain = covariance / (covariance + this.measurementNoise)
    this.#covariance = covariance - gain * covariance
    return (this.#estimate += gain * (measurement - this.#estimate))
  }

  reset() {
    this.#estimate = null
  }
}
