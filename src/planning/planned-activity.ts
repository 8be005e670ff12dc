import { entityOf, type PlainEntity } from '../db/entity'
import { type PlannedActivityMetric, plannedActivity } from '../db/tables/planning'
import type { WorkoutRecord } from '../db/tables/rides'
import type { WorkoutEntity } from '../domain/workouts/workout'

export class PlannedActivityEntity extends entityOf(plannedActivity) {
  declare readonly originalWorkout?: WorkoutEntity | null
  declare readonly workout?: WorkoutEntity | null
  declare readonly workoutRecord?: PlainEntity<WorkoutRecord> | null
  declare readonly metrics?: readonly PlainEntity<PlannedActivityMetric>[]
}
