import { modelOf } from '../db/model'
import { externalWorkoutSyncRecord } from '../db/tables/planning'
import type { Workout } from '../domain/workouts/workout'
import { ExternalService, workoutPushProviders } from '../enums/services'
import type { CalendarRecurrence } from './calendar-recurrence'
import type { PlannedActivity } from './planned-activity'

/**
 * Records that a planned workout was sent to an outside service, and whether that succeeded. The web service sends the workouts and writes
 * these records.
 */
export class ExternalWorkoutSyncRecord extends modelOf(externalWorkoutSyncRecord) {
  declare readonly calendarRecurrence?: CalendarRecurrence | null
  declare readonly plannedActivity?: PlannedActivity | null
  declare readonly workout?: Workout | null
}

/** Whether a connected outside service has received a planned workout, or will receive it. */
export interface ProviderPush {
  type: ExternalService
  wasPushed: boolean
  willPush: boolean
}

/** Connected services that take this workout: a virtual world takes inside workouts, head units take outside workouts. */
export const providersFor = (workout: Workout, connected: readonly ExternalService[]): ExternalService[] =>
  workout.isInside ? connected.filter((provider) => provider === ExternalService.Zwift) : workoutPushProviders(connected)
