/** Estimates a nearly constant value from noisy measurements. */
export class KalmanFilter {
  #estimate: number | null = null
  #covariance = 0

  constructor(
    /** Process noise. Higher values make the estimate follow changes faster. */
    public processNoise: number,
    /** Measurement noise. Higher values give a single measurement less weight. */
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
