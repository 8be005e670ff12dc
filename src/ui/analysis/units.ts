import { Duration } from 'luxon'
import { formatDuration } from '../../domain/helpers/dates'
import { type DistanceKind, distanceIn, type SpeedKind, speedIn } from '../../domain/helpers/units'
import { ActivityType } from '../../enums/activity'
import { translate } from '../../members/locale/catalog'
import { numberText } from '../../members/locale/number-text'
import { units } from './messages'

interface UnitOptions {
  decimals?: number
  /** False leaves out the unit, for tables whose heading names it already. */
  hasUnit?: boolean
  /** True if a value of 0 was really measured. Otherwise 0 is shown as missing. */
  isMeasured?: boolean
}

/** Text shown for a value that wasn't measured. */
export const missingText = '---'

const texts: Record<DistanceKind | SpeedKind, [metric: string, other: string]> = {
  'm-ft': [units.metres, units.feet],
  'm-yd': [units.metres, units.yards],
  'km-mi': [units.kilometres, units.miles],
  'kph-mph': [units.kilometresPerHour, units.milesPerHour],
  'sec-per-m-y': [units.per100Metres, units.per100Yards],
  'sec-per-km-mi': [units.perKilometre, units.perMile],
  'sec-per-500': [units.per500Metres, units.per500Yards],
}

/** A distance with its unit, such as "12.4 km". */
export function distanceText(kind: DistanceKind, metres: number | null | undefined, isMetric: boolean, options?: UnitOptions): string {
  return metres || (metres === 0 && options?.isMeasured)
    ? withUnit(kind, distanceIn(kind, metres, isMetric), isMetric, options)
    : missingText
}

/** Formats a speed in m/s as "32.4 kph", or as a pace such as "4:41 /km". */
export function speedText(kind: SpeedKind, speed: number | null | undefined, isMetric: boolean, options?: UnitOptions): string {
  const value = speed ? speedIn(kind, speed, isMetric) : null
  if (!value) return missingText
  return withUnit(kind, kind === 'kph-mph' ? value : minutesText(value), isMetric, options)
}

/** Steps or turns per minute, as members count them. For running, watches count the steps of one foot, but runners those of both. */
export const shownCadence = (cadence: number | null, type: number): number | null =>
  cadence && (type === ActivityType.Running ? 2 * cadence : cadence)

/** Formats seconds as "4:41". */
export const minutesText = (seconds: number): string => formatDuration(Duration.fromMillis(1000 * Math.round(seconds)), 'm:ss')

function withUnit(
  kind: DistanceKind | SpeedKind,
  value: number | string,
  isMetric: boolean,
  { decimals = 0, hasUnit = true }: UnitOptions = {},
) {
  const text = typeof value === 'number' ? numberText(value, decimals) : value
  return hasUnit ? translate(texts[kind][isMetric ? 0 : 1], { value: text }) : text
}
