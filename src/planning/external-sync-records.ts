import { modelOf } from '../db/model'
import { externalWorkoutSyncRecord } from '../db/tables/planning'
import type { Workout } from '../domain/workouts/workout'
import { ExternalService, workoutPushProviders } from '../enums/services'
import type { CalendarRecurrence } from './calendar-recurrence'
import type { PlannedActivity } from './planned-activity'

/**
 * Tells whether the web service could send a planned workout to another company's service, such as that of a head unit. The web service
 * writes these records.
 */
export class ExternalWorkoutSyncRecord extends modelOf(externalWorkoutSyncRecord) {
  declare readonly calendarRecurrence?: CalendarRecurrence | null
  declare readonly plannedActivity?: PlannedActivity | null
  declare readonly workout?: Workout | null
}

/** Whether a service that the member has connected has received a planned workout, or will receive it. */
export interface ProviderPush {
  type: ExternalService
  wasPushed: boolean
  willPush: boolean
}

/** Connected services that can take this workout: a virtual world takes workouts for inside, head units those for outside. */
export const providersFor = (workout: Workout, connected: readonly ExternalService[]): ExternalService[] =>
  workout.isInside ? connected.filter((provider) => provider === ExternalService.Zwift) : workoutPushProviders(connected)
