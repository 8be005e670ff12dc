import { RecurrenceEditScope } from '../../enums/calendar'
import type { PlannedActivity } from '../planned-activity'
import { failed } from './messages'

/**
 * The reason why a series can't go on from this activity's day, to be translated; null when it can, or when the scope reaches only this
 * day. Forms and dragging ask before they save an activity with another day or another series.
 */
export function seriesFault(
  { calendarRecurrence, date }: Pick<PlannedActivity, 'calendarRecurrence' | 'date'>,
  scope?: RecurrenceEditScope | null,
): string | null {
  if (scope === RecurrenceEditScope.ThisOnly || scope === RecurrenceEditScope.EndSeries) return null
  const endDate = calendarRecurrence?.endDate
  return endDate && endDate < date ? failed.endsTooEarly : null
}
