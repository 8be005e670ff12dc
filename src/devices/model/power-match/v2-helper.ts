import type { Clock } from '../../../core/clock'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { clamp, mean } from '../../../domain/helpers/numbers'
import { KalmanFilter } from './kalman-filter'
import { activeIntervalMinimum } from './offset-helper'
import { PowerMatchPIDController } from './pid-controller'

/**
 * Expected inaccuracy of a power reading in watts. A single reading changes the estimated difference between trainer
 * and power meter by at most this much.
 */
const measurementNoise = 20
const longestGapMs = 10_000

/**
 * Estimates the difference between trainer and power meter, and gradually moves the offset that is added to the
 * trainer's target towards it.
 */
export class PowerMatchV2Helper {
  readonly #filters = { high: new KalmanFilter(0.5, measurementNoise), low: new KalmanFilter(0.5, measurementNoise) }
  readonly #controller: PowerMatchPIDController
  #isHighTarget = false
  #difference = 0
  #offset = 0
  #meterHistory: number[] = []
  #lastUpdate: number

  constructor(
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
    controllerLog: TaggedLogger,
  ) {
    this.#controller = new PowerMatchPIDController({ kP: 0.1, kI: 0.3, kD: 0, min: -10_000, max: 10_000 }, controllerLog)
    this.#lastUpdate = clock.now()
  }

  /**
   * Returns how many watts to add to the trainer's target. Must be called once a second. `targetPercent` is the target
   * in percent of FTP.
   */
  getOffset(meterWatts: number, trainerWatts: number, targetPercent: number): number {
    const difference = this.#filter(trainerWatts - meterWatts, targetPercent)
    const now = this.clock.now()
    const gap = now - this.#lastUpdate
    this.#lastUpdate = now
    this.#meterHistory = [...this.#meterHistory, meterWatts].slice(-5)
    const smoothed = mean(this.#meterHistory)
    if (gap > longestGapMs) {
      this.log.logWithoutIndexing(`Reset due to time gap ${gap / 1000}`)
      this.#forgetEstimate()
      this.#meterHistory = [meterWatts]
    } else if (smoothed < 25) {
      this.log.logWithoutIndexing('Reset and zero offset due to low smoothed power.')
      this.#forgetEstimate()
    } else {
      this.#controller.target = difference
      this.#offset = Math.round(this.#controller.update(this.#offset))
    }
    return this.#offset
  }

  /** Sets how fast the offset follows the difference between trainer and power meter. Higher values make it faster. */
  updateConfiguration(responsiveness: number) {
    this.log.logWithoutIndexing(`Updating configuration: {responsiveness: ${responsiveness}}`)
    for (const filter of Object.values(this.#filters)) filter.processNoise = responsiveness
  }

  reset() {
    this.#forgetEstimate()
    this.#meterHistory = []
    this.#lastUpdate = this.clock.now()
  }

  #filter(measured: number, targetPercent: number): number {
    const isHighTarget = targetPercent >= activeIntervalMinimum
    const kind = isHighTarget ? 'high' : 'low'
    if (isHighTarget !== this.#isHighTarget) this.log.logWithoutIndexing(`Switching to ${kind} target filter. Target ${targetPercent}`)
    this.#isHighTarget = isHighTarget
    const likely = clamp(measured, this.#difference - measurementNoise, this.#difference + measurementNoise)
    return (this.#difference = this.#filters[kind].filter(likely))
  }

  #forgetEstimate() {
    this.#controller.reset()
    for (const filter of Object.values(this.#filters)) filter.reset()
    this.#difference = 0
    this.#offset = 0
  }
}
