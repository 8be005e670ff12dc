/** Estimates a value that hardly changes from measurements that scatter. */
export class KalmanFilter {
  #estimate: number | null = null
  #covariance = 0

  constructor(
    /** The higher, the faster it follows a change. */
    public processNoise: number,
    /** The higher, the less a single measurement counts. */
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
