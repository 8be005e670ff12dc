import { Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'

/** The member's ratings of how hard an effort felt, from 1 to 10. `computed` is the matching intensity as a factor of FTP. */
export const rpeScale: readonly { value: number; computed: number }[] = Array.from({ length: 10 }, (_, i) => ({
  value: i + 1,
  computed: intensityFactorOfRpe(i + 1)!,
}))

/**
 * Corrections of the stress score for long efforts. From `from` hours on, it's multiplied by `factor` and reduced by `loss` for each second
 * after `reference`.
 */
const bands = [
  { from: 15, reference: 9600, loss: 0.02 / 5400, factor: 0.7 },
  { from: 1.5, reference: 5400, loss: 0.03 / 3600, factor: 1 },
  { from: 0, reference: 3600, loss: 0.05 / 1800, factor: 1 },
]

/**
 * Stress score of an effort: 100 for an hour at FTP. With `hasLastBand: false`, as for planned activities, the correction for efforts of 15
 * hours and more is left out.
 */
export function tssFromIntensityFactor(intensityFactor: number, duration: Duration, { hasLastBand = true } = {}): number {
  const seconds = duration.as('seconds')
  const score = (intensityFactor ** 2 * seconds) / 36
  if (seconds <= 3600) return Math.round(score)
  const { reference, loss, factor } = bands.slice(hasLastBand ? 0 : 1).find(({ from }) => seconds >= from * 3600)!
  return Math.round(score * (0.95 - (seconds - reference) * loss) * factor)
}

/** Stress score of an activity, estimated from how hard it felt to the member (1 to 10). 0 without a rating. */
export function rpeLoad(rating: number | null | undefined, duration: Duration, options?: { hasLastBand?: boolean }): number {
  const intensityFactor = intensityFactorOfRpe(rating)
  return intensityFactor === null ? 0 : tssFromIntensityFactor(intensityFactor, duration, options)
}

/** Intensity of an effort in percent of the most that a rider can sustain for this duration. An hour at FTP gives about 100. */
export const workoutIntensity = (intensityFactor: number, duration: Duration): number =>
  (intensityFactor / (1.96 * duration.as('seconds') ** -0.0841)) * 100

/** Usual pace in each sport, in seconds per metre. */
const paces: Partial<Record<ActivityType, number>> = {
  [ActivityType.Swimming]: 1.2,
  [ActivityType.Cycling]: 0.14,
  [ActivityType.Running]: 0.42,
}

/** Time that most members need for a distance in metres in this sport. 0 for sports without a usual pace. */
export const estimatedDuration =
  (sport: ActivityType) =>
  (distance: number): Duration =>
    Duration.fromMillis(Math.round(distance * (paces[sport] ?? 0) * 1000))

export const swimDuration = estimatedDuration(ActivityType.Swimming)

/**
 * Converts a rating of how hard an effort felt (1 to 10, also 7.5) into a factor of FTP; null for other numbers. It divides by 20, since
 * 0.5 + 0.05 × 3 isn't 0.65 in binary fractions.
 */
export function intensityFactorOfRpe(rating: number | null | undefined): number | null {
  return typeof rating === 'number' && rating >= 1 && rating <= 10 ? (10 + rating) / 20 : null
}
