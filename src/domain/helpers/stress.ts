import { Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'

/** How hard an effort of each rating is, as a factor of FTP. */
export const rpeScale: readonly { value: number; computed: number }[] = Array.from({ length: 10 }, (_, i) => ({
  value: i + 1,
  computed: intensityFactorOfRpe(i + 1)!,
}))

/** From `from` hours on, a long effort counts `factor` times its score, less `loss` for each second after `reference`. */
const bands = [
  { from: 15, reference: 9600, loss: 0.02 / 5400, factor: 0.7 },
  { from: 1.5, reference: 5400, loss: 0.03 / 3600, factor: 1 },
  { from: 0, reference: 3600, loss: 0.05 / 1800, factor: 1 },
]

/**
 * The stress score of an effort: 100 for an hour at FTP. What the calendar plans is scored without the last band, the one
 * from 15 hours on, and so says `hasLastBand: false`.
 */
export function tssFromIntensityFactor(intensityFactor: number, duration: Duration, { hasLastBand = true } = {}): number {
  const seconds = duration.as('seconds')
  const score = (intensityFactor ** 2 * seconds) / 36
  if (seconds <= 3600) return Math.round(score)
  const { reference, loss, factor } = bands.slice(hasLastBand ? 0 : 1).find(({ from }) => seconds >= from * 3600)!
  return Math.round(score * (0.95 - (seconds - reference) * loss) * factor)
}

/** The same from a rating of perceived effort. */
export function rpeLoad(rating: number | null | undefined, duration: Duration, options?: { hasLastBand?: boolean }): number {
  const intensityFactor = intensityFactorOfRpe(rating)
  return intensityFactor === null ? 0 : tssFromIntensityFactor(intensityFactor, duration, options)
}

/** How much an effort takes of what a rider can hold for so long, in percent: an hour at FTP gives about 100. */
export const workoutIntensity = (intensityFactor: number, duration: Duration): number =>
  (intensityFactor / (1.96 * duration.as('seconds') ** -0.0841)) * 100

/** Seconds for a metre. */
const paces: Partial<Record<ActivityType, number>> = {
  [ActivityType.Swimming]: 1.2,
  [ActivityType.Cycling]: 0.14,
  [ActivityType.Running]: 0.42,
}

/** How long the distance in metres takes most members. Nothing is known of other sports. */
export const estimatedDuration =
  (sport: ActivityType) =>
  (distance: number): Duration =>
    Duration.fromMillis(Math.round(distance * (paces[sport] ?? 0) * 1000))

export const swimDuration = estimatedDuration(ActivityType.Swimming)

/**
 * Also for ratings between those of the scale, and null for what isn't from 1 to 10. Twentieths, since 0.5 + 0.05 × 3 isn't
 * 0.65 in binary fractions.
 */
export function intensityFactorOfRpe(rating: number | null | undefined): number | null {
  return typeof rating === 'number' && rating >= 1 && rating <= 10 ? (10 + rating) / 20 : null
}
