import { Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'

/** Ratings of perceived effort from 1 to 10, each with the intensity as a factor of FTP. */
export const rpeScale: readonly { value: number; computed: number }[] = Array.from({ length: 10 }, (_, i) => ({
  value: i + 1,
  computed: intensityFactorOfRpe(i + 1)!,
}))

/**
 * Corrections for long efforts, from `from` hours on: the score is multiplied by `factor` and reduced by `loss` for each second
 * after `reference`.
 */
const bands = [
  { from: 15, reference: 9600, loss: 0.02 / 5400, factor: 0.7 },
  { from: 1.5, reference: 5400, loss: 0.03 / 3600, factor: 1 },
  { from: 0, reference: 3600, loss: 0.05 / 1800, factor: 1 },
]

/**
 * Stress score of an effort: 100 for an hour at FTP. The calendar scores planned activities with `hasLastBand: false`, which
 * ignores the correction for efforts of 15 hours and more.
 */
export function tssFromIntensityFactor(intensityFactor: number, duration: Duration, { hasLastBand = true } = {}): number {
  const seconds = duration.as('seconds')
  const score = (intensityFactor ** 2 * seconds) / 36
  if (seconds <= 3600) return Math.round(score)
  const { reference, loss, factor } = bands.slice(hasLastBand ? 0 : 1).find(({ from }) => seconds >= from * 3600)!
  return Math.round(score * (0.95 - (seconds - reference) * loss) * factor)
}

/** Stress score from a rating of perceived effort (1 to 10); 0 without a rating. */
export function rpeLoad(rating: number | null | undefined, duration: Duration, options?: { hasLastBand?: boolean }): number {
  const intensityFactor = intensityFactorOfRpe(rating)
  return intensityFactor === null ? 0 : tssFromIntensityFactor(intensityFactor, duration, options)
}

/** Intensity in percent of what a rider can sustain for this duration: an hour at FTP gives about 100. */
export const workoutIntensity = (intensityFactor: number, duration: Duration): number =>
  (intensityFactor / (1.96 * duration.as('seconds') ** -0.0841)) * 100

/** Pace of each sport in seconds per metre. */
const paces: Partial<Record<ActivityType, number>> = {
  [ActivityType.Swimming]: 1.2,
  [ActivityType.Cycling]: 0.14,
  [ActivityType.Running]: 0.42,
}

/** Time that most members need for a distance in metres. 0 for sports without a known pace. */
export const estimatedDuration =
  (sport: ActivityType) =>
  (distance: number): Duration =>
    Duration.fromMillis(Math.round(distance * (paces[sport] ?? 0) * 1000))

export const swimDuration = estimatedDuration(ActivityType.Swimming)

/**
 * Converts a rating of perceived effort into a factor of FTP. Fractions like 7.5 are allowed; null outside of 1 to 10. It
 * divides by 20, since 0.5 + 0.05 × 3 isn't 0.65 in binary fractions.
 */
export function intensityFactorOfRpe(rating: number | null | undefined): number | null {
  return typeof rating === 'number' && rating >= 1 && rating <= 10 ? (10 + rating) / 20 : null
}
