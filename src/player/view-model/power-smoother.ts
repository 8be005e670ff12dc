import { mean } from '../../domain/helpers/numbers'

/** Averages the power that riders see. */
export class PowerSmoother {
  #readings: { at: number; power: number | null }[] = []

  /** Answers whole watts, or null where nothing was measured. `now` is in milliseconds; `isNew` forgets what was before. */
  updatePower(power: number | null, periodSeconds: number, now: number, isNew: boolean): number | null {
    // Somebody may have set the clock back: what is from later than now would count for days.
    const kept = isNew ? [] : this.#readings.filter(({ at }) => at <= now && now - at <= 1000 * periodSeconds)
    this.#readings = [...kept, { at: now, power }]
    // Who stops pedalling sees it at once.
    if (!power) return power
    const powers = this.#readings.flatMap((reading) => reading.power ?? [])
    return Math.round(mean(powers))
  }
}
