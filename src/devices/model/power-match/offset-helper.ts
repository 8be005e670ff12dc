import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { clamp, mean } from '../../../domain/helpers/numbers'

/** Returns false when the trainer's target would be negative after adding the offset. */
export const canApplyPowerMatchOffset = (targetWatts: number, offset: number): boolean => targetWatts + offset >= 0

/**
 * Percent of FTP from which an interval of the workout counts as active, not as rest. The offset from one active
 * interval is used again in the next, as the difference between trainer and power meter depends on the effort.
 */
export const activeIntervalMinimum = 70

const longestHistory = 10
/** Number of power readings to skip after a change of the target or the offset, until the rider's power has settled. */
const samplesToSettle = 5
const samplesPerStep = 6
const largestStep = 5

/** Changes the offset that is added to a trainer's target in steps of a few watts, until the power meter shows the target. */
export class PowerMatchOffsetHelper {
  /** Recent differences in watts between the target and the power meter's reading. */
  #differences: number[] = []
  #samples = 0
  #samplesWithoutPower = 0
  #offset = 0
  #previousTarget = 0
  #previousWatts = 0
  #isActive = false
  #lastActiveOffset: number | null = null

  constructor(private readonly log: TaggedLogger) {}

  /**
   * Returns how many watts to add to the trainer's target. Must be called once a second. `targetPercent` is the target
   * in percent of FTP.
   */
  getOffset(measuredWatts: number, targetWatts: number, targetPercent: number): number {
    if (measuredWatts <= 20) this.#restWithoutPower(measuredWatts)
    else {
      this.#samplesWithoutPower = 0
      if (!this.#hasResumedInterval(targetPercent) && this.#isSteady(measuredWatts, targetWatts)) this.#learn(measuredWatts, targetWatts)
    }
    return this.#offset
  }

  reset() {
    this.log.logWithoutIndexing('RESET')
    this.#forgetDifferences()
    this.#samplesWithoutPower = 0
    this.#isActive = false
    this.#lastActiveOffset = null
    this.#previousTarget = 0
    this.#previousWatts = 0
    this.#offset = 0
  }

  #restWithoutPower(watts: number) {
    this.log.logWithoutIndexing(`Mininum Watts - Watts:${watts}, MinWattCount:${this.#samplesWithoutPower}`)
    this.#forgetDifferences()
    if (++this.#samplesWithoutPower >= 5 && Math.abs(this.#offset) >= 15) this.#use(0)
  }

  /** Starts each active interval of the workout with the offset that the last active one ended with. */
  #hasResumedInterval(targetPercent: number): boolean {
    const wasActive = this.#isActive
    this.#isActive = targetPercent >= activeIntervalMinimum
    if (wasActive && !this.#isActive) this.log.logWithoutIndexing('Rest Interval Detected')
    if (wasActive || !this.#isActive) return false
    const last = this.#lastActiveOffset
    this.log.logWithoutIndexing(last === null ? 'First Active Interval Detected' : `Setting power match to last active offset: ${last}`)
    if (last === null) return false
    this.#forgetDifferences()
    this.#use(last)
    return true
  }

  #isSteady(watts: number, target: number): boolean {
    const targetChange = Math.abs(target - this.#previousTarget)
    if (this.#previousTarget !== 0 && targetChange > 5) {
      this.log.logWithoutIndexing(`Ignoring change in target watts ${targetChange}`)
      this.#previousTarget = target
      this.#forgetDifferences()
      return false
    }
    const change = Math.abs(watts - this.#previousWatts)
    this.#previousWatts = watts
    if (change > 15) this.log.logWithoutIndexing(`Ignoring watt difference of ${change}`)
    else this.#previousTarget = target
    return change <= 15
  }

  #learn(watts: number, target: number) {
    if (this.#samples >= samplesToSettle) this.#differences = [...this.#differences, target - watts].slice(-longestHistory)
    this.#samples++
    const { length } = this.#differences
    if (length === 0 || this.#samples % samplesPerStep !== 0) return
    const step = clamp(Math.round(mean(this.#differences) / 2), -largestStep, largestStep)
    if (step >= 0 || canApplyPowerMatchOffset(target, this.#offset + step)) this.#use(this.#offset + step)
  }

  #use(offset: number) {
    this.#offset = offset
    if (this.#isActive) this.#lastActiveOffset = offset
  }

  #forgetDifferences() {
    this.#differences = []
    this.#samples = 0
  }
}
