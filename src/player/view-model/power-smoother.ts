import { mean } from '../../domain/helpers/numbers'

/** Averages the power that riders see. */
export class PowerSmoother {
  #readings: { at: number; power: number | null }[] = []

  /**
   * Adds a reading and returns the average in whole watts, or null without a reading. `now` is in milliseconds. `isNew` drops
   * earlier readings.
   */
  updatePower(power: number | null, periodSeconds: number, now: number, isNew: boolean): number | null {
    // Drops readings from the future, which exist after the clock was set back and would otherwise count for days.
    const kept = isNew ? [] : this.#readings.filter(({ at }) => at <= now && now - at <= 1000 * periodSeconds)
    this.#readings = [...kept, { at: now, power }]
    // Without averaging, riders see at once that they have stopped.
    if (!power) return power
    const powers = this.#readings.flatMap((reading) => reading.power ?? [])
    return Math.round(mean(powers))
  }
}
