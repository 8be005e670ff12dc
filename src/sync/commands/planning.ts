import { type Annotation, annotation } from '../../db/tables/annotations'
import { type CalendarRecurrence, calendarRecurrence, type PlannedActivity, plannedActivity } from '../../db/tables/planning'
import { annotationFields, calendarRecurrenceFields, plannedActivityFields } from '../../planning/web-records'
import type { SyncEntityDefinition } from './entity-definition'

// Members change their calendar at the service first, so nothing of it waits here to be sent.

export const annotations: SyncEntityDefinition<Annotation> = {
  table: annotation,
  endpoint: { path: 'v4/annotations', batch: { camelCase: true } },
  fields: annotationFields,
  isCalendarRelated: true,
  prime: { stubs: 'annotations' },
}

export const calendarRecurrences: SyncEntityDefinition<CalendarRecurrence> = {
  table: calendarRecurrence,
  endpoint: { path: 'v2/calendarrecurrences' },
  fields: calendarRecurrenceFields,
  isCalendarRelated: true,
  prime: { stubs: 'calendarRecurrences' },
}

export const plannedActivities: SyncEntityDefinition<PlannedActivity> = {
  table: plannedActivity,
  endpoint: { path: 'v3/plannedactivities' },
  fields: plannedActivityFields,
  isCalendarRelated: true,
  prime: { stubs: 'plannedActivities', date: 'date' },
}
