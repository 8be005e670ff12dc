import { DateTime, type Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'
import type { WorkingSets } from '../../planning/activity-metrics'
import { failed } from '../../planning/scheduling/messages'
import { fieldRule } from '../kit/form-rule'
import { ruleMessages } from './messages'

// Forms for planned activities store a day as the calendar does: as midnight UTC.

/** First day for which anything can be planned. The calendar didn't exist before 2018. */
const firstDay = DateTime.utc(2018)

/** Returns why nothing can be planned for the day, or null if something can. */
export function dayFault(day: DateTime | null | undefined, today: DateTime): string | null {
  if (!day?.isValid) return ruleMessages.startNeeded
  if (day < firstDay) return ruleMessages.tooEarly
  return day > today.plus({ years: 2 }) ? ruleMessages.tooLate : null
}

/** Validates that something can be planned for the day in this field. The form's `today` is the date in the member's time zone. */
export const IsPlannableDay = () => fieldRule<{ today: DateTime }>('validDate', (day, { today }) => dayFault(day, today))

/** Validates the last day of a repeating activity that begins on the form's `startDate`. */
export const IsLastDay = () =>
  fieldRule<{ startDate: DateTime; today: DateTime }>('validEndDate', (day, { startDate, today }) =>
    day?.isValid && startDate <= day ? dayFault(day, today) : failed.endsTooEarly,
  )

/** True if the planned activity has a duration. For a swim, a distance is enough. */
export const isTimed = (duration: Duration | null, type: ActivityType, distance: number | null): boolean =>
  (type === ActivityType.Swimming && (distance ?? 0) > 0) || (!!duration?.isValid && duration.toMillis() > 0)

export const HasDuration = () =>
  fieldRule<{ type: ActivityType; inputDistance: number | null }>('validDuration', (duration, { type, inputDistance }) =>
    isTimed(duration, type, inputDistance) ? null : ruleMessages.durationNeeded,
  )

export const isNumberOfSets = (sets: number) => Number.isInteger(sets) && sets >= 0 && sets <= 100

export const AreWorkingSets = () =>
  fieldRule('workingSets', (sets: WorkingSets) => (Object.values(sets).every(isNumberOfSets) ? null : ruleMessages.invalidSets))
