import type { DateTime } from 'luxon'
import { type AnnotationRow, annotation } from '../../db/tables/annotations'
import { type CalendarRecurrenceRow, calendarRecurrence, type PlannedActivityRow, plannedActivity } from '../../db/tables/planning'
import { FAR_FUTURE_DATE } from '../../domain/helpers/dates'
import { annotationFields, calendarRecurrenceFields, plannedActivityFields } from '../../planning/web-records'
import type { SyncEntityDefinition } from './entity-definition'

// Changes to the calendar are sent to the web service as soon as the member makes them. So these tables have no rows to send.

/** Rows whose time of change is this date exist only on this computer, and aren't synchronised. */
const isEligible = ({ updated }: { updated: DateTime }) => +updated !== +FAR_FUTURE_DATE

export const annotations: SyncEntityDefinition<AnnotationRow> = {
  table: annotation,
  endpoint: { path: 'v4/annotations', batch: { camelCase: true } },
  fields: annotationFields,
  isEligible,
  isCalendarRelated: true,
  prime: { stubs: 'annotations' },
}

export const calendarRecurrences: SyncEntityDefinition<CalendarRecurrenceRow> = {
  table: calendarRecurrence,
  endpoint: { path: 'v2/calendarrecurrences' },
  fields: calendarRecurrenceFields,
  isCalendarRelated: true,
  prime: { stubs: 'calendarRecurrences' },
}

export const plannedActivities: SyncEntityDefinition<PlannedActivityRow> = {
  table: plannedActivity,
  endpoint: { path: 'v3/plannedactivities' },
  fields: plannedActivityFields,
  isEligible,
  isCalendarRelated: true,
  prime: { stubs: 'plannedActivities', date: 'date' },
}
