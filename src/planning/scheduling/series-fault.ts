import { RecurrenceEditScope } from '../../enums/calendar'
import type { PlannedActivity } from '../planned-activity'
import { failed } from './messages'

/**
 * Reason why a series can't go on from this activity's day, as a text to translate. Null if it can, or if `scope` includes only this day.
 * Forms and dragging ask this before they save.
 */
export function seriesFault(
  { calendarRecurrence, date }: Pick<PlannedActivity, 'calendarRecurrence' | 'date'>,
  scope?: RecurrenceEditScope | null,
): string | null {
  if (scope === RecurrenceEditScope.ThisOnly || scope === RecurrenceEditScope.EndSeries) return null
  const endDate = calendarRecurrence?.endDate
  return endDate && endDate < date ? failed.endsTooEarly : null
}
