import { RecurrenceEditScope } from '../../enums/calendar'
import type { PlannedActivity } from '../planned-activity'
import { failed } from './messages'

/**
 * Reason why a repeated activity can't be saved from this day on, as a text to translate. Null if it can, or if `scope` says that only this
 * day changes. Forms and dragging ask this before they save.
 */
export function seriesFault(
  { calendarRecurrence, date }: Pick<PlannedActivity, 'calendarRecurrence' | 'date'>,
  scope?: RecurrenceEditScope | null,
): string | null {
  if (scope === RecurrenceEditScope.ThisOnly || scope === RecurrenceEditScope.EndSeries) return null
  const endDate = calendarRecurrence?.endDate
  return endDate && endDate < date ? failed.endsTooEarly : null
}
