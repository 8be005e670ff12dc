import { mean } from '../../domain/helpers/numbers'

/** Averages the power that riders see. */
export class PowerSmoother {
  #readings: { at: number; power: number | null }[] = []

  /**
   * Adds a power reading and returns the average in whole watts, or null if `power` is null. `now` is in milliseconds. With `isNew`,
   * earlier readings don't count any more.
   */
  updatePower(power: number | null, periodSeconds: number, now: number, isNew: boolean): number | null {
    // Drops power readings from the future. They exist if the computer's clock was set back, and would otherwise count for days.
    const kept = isNew ? [] : this.#readings.filter(({ at }) => at <= now && now - at <= 1000 * periodSeconds)
    this.#readings = [...kept, { at: now, power }]
    // A power of 0 isn't averaged, so that riders see at once that they have stopped.
    if (!power) return power
    const powers = this.#readings.flatMap((reading) => reading.power ?? [])
    return Math.round(mean(powers))
  }
}
