import { DateTime, type Duration } from 'luxon'
import { ActivityType } from '../../enums/activity'
import type { WorkingSets } from '../../planning/activity-metrics'
import { failed } from '../../planning/scheduling/messages'
import { fieldRule } from '../kit/form-rule'
import { ruleMessages } from './messages'

// Forms keep days as the calendar does, as their midnights in UTC.

/** Nothing was planned before there was a calendar. */
const firstDay = DateTime.utc(2018)

/** Why nothing can be planned for the day; null when something can. */
export function dayFault(day: DateTime | null | undefined, today: DateTime): string | null {
  if (!day?.isValid) return ruleMessages.startNeeded
  if (day < firstDay) return ruleMessages.tooEarly
  return day > today.plus({ years: 2 }) ? ruleMessages.tooLate : null
}

/** Something can be planned for this day. The form's `today` is that of the member. */
export const IsPlannableDay = () => fieldRule<{ today: DateTime }>('validDate', (day, { today }) => dayFault(day, today))

/** The last day of a series that begins on the form's `startDate`. */
export const IsLastDay = () =>
  fieldRule<{ startDate: DateTime; today: DateTime }>('validEndDate', (day, { startDate, today }) =>
    day?.isValid && startDate <= day ? dayFault(day, today) : failed.endsTooEarly,
  )

/** Swimmers may give a distance instead of a duration. */
export const isTimed = (duration: Duration | null, type: ActivityType, distance: number | null): boolean =>
  (type === ActivityType.Swimming && (distance ?? 0) > 0) || (!!duration?.isValid && duration.toMillis() > 0)

export const HasDuration = () =>
  fieldRule<{ type: ActivityType; inputDistance: number | null }>('validDuration', (duration, { type, inputDistance }) =>
    isTimed(duration, type, inputDistance) ? null : ruleMessages.durationNeeded,
  )

export const isNumberOfSets = (sets: number) => Number.isInteger(sets) && sets >= 0 && sets <= 100

export const AreWorkingSets = () =>
  fieldRule('workingSets', (sets: WorkingSets) => (Object.values(sets).every(isNumberOfSets) ? null : ruleMessages.invalidSets))
