import { modelOf } from '../db/model'
import { externalWorkoutSyncRecord } from '../db/tables/planning'
import type { Workout } from '../domain/workouts/workout'
import { ExternalService, workoutPushProviders } from '../enums/services'
import type { CalendarRecurrence } from './calendar-recurrence'
import type { PlannedActivity } from './planned-activity'

/** Tells that a planned workout was sent to an outside service, and how that went. The web service sends them and writes this. */
export class ExternalWorkoutSyncRecord extends modelOf(externalWorkoutSyncRecord) {
  declare readonly calendarRecurrence?: CalendarRecurrence | null
  declare readonly plannedActivity?: PlannedActivity | null
  declare readonly workout?: Workout | null
}

/** What the calendar shows of one service that the member has connected. */
export interface ProviderPush {
  type: ExternalService
  wasPushed: boolean
  willPush: boolean
}

/** Zwift takes workouts that are ridden inside, head units those outside. */
export const providersFor = (workout: Workout, connected: readonly ExternalService[]): ExternalService[] =>
  workout.isInside ? connected.filter((provider) => provider === ExternalService.Zwift) : workoutPushProviders(connected)
