import { alias, one, token } from '../core/services'
import { CalendarRecurrenceStore } from './calendar-recurrence'
import { AppDbContext } from './context'
import { PlannedActivityService } from './planned-activities'

/** For windows that work with the signed-in member. */
export const planning = [
  one(PlannedActivityService, [AppDbContext]),
  alias(token<PlannedActivityService>('PlannedActivityService'), PlannedActivityService),
  one(CalendarRecurrenceStore, [AppDbContext]),
]
