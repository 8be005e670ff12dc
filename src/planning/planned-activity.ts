import { modelOf, type PlainModel } from '../db/model'
import { type PlannedActivityMetric, plannedActivity } from '../db/tables/planning'
import type { WorkoutRecord } from '../db/tables/rides'
import type { WorkoutEntity } from '../domain/workouts/workout'

export class PlannedActivityEntity extends modelOf(plannedActivity) {
  declare readonly originalWorkout?: WorkoutEntity | null
  declare readonly workout?: WorkoutEntity | null
  declare readonly workoutRecord?: PlainModel<WorkoutRecord> | null
  declare readonly metrics?: readonly PlainModel<PlannedActivityMetric>[]
}
