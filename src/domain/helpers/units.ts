const milesPerKilometre = 0.6213712

/** Factors that convert one unit into another. */
export const unitConversions = {
  milesPerKilometre,
  kilometresPerMile: 1 / milesPerKilometre,
  feetPerMetre: 3.28084,
  yardsPerMetre: 1.09361,
  secondsPerHour: 3600,
  kilometresPerMetre: 0.001,
  poundsPerKilogram: 2.20462,
} as const

/** Speed in km/h from a wheel's revolutions per minute and its circumference in millimetres. */
export const speedKmhFromRpm = (rpm: number, circumference: number): number => (60 * rpm * circumference) / 1_000_000

/** Pairs of a metric and an imperial unit in which a distance can be shown. */
export type DistanceKind = 'm-ft' | 'km-mi' | 'm-yd'
/** Pairs of units in which a speed can be shown, or a pace: the time for 100 m, for 1 km or for 500 m. */
export type SpeedKind = 'kph-mph' | 'sec-per-m-y' | 'sec-per-km-mi' | 'sec-per-500'

const { yardsPerMetre, feetPerMetre, kilometresPerMetre, secondsPerHour } = unitConversions

export function distanceIn(kind: DistanceKind, metres: number, isMetric: boolean): number {
  if (kind === 'km-mi') return metres * kilometresPerMetre * (isMetric ? 1 : milesPerKilometre)
  return isMetric ? metres : metres * (kind === 'm-ft' ? feetPerMetre : yardsPerMetre)
}

/** Converts a speed in m/s into a unit that members read. A pace is in whole seconds, and null for speeds below 0.01 m/s. */
export function speedIn(kind: SpeedKind, speed: number, isMetric: boolean): number | null {
  if (kind === 'kph-mph') return distanceIn('km-mi', speed, isMetric) * secondsPerHour
  if (speed < slowest) return null
  if (kind === 'sec-per-km-mi') return Math.round(1 / distanceIn('km-mi', speed, isMetric))
  return Math.round((kind === 'sec-per-500' ? 500 : 100) / distanceIn('m-yd', speed, isMetric))
}

/** Lowest speed in m/s that can be shown as a pace, the time for a distance. */
const slowest = 0.01
