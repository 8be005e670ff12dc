// The classes of rows that lead to rows of other tables.
import type { WorkoutEntity } from '../domain/workouts/workout'
import { entityOf, type PlainEntity } from './entity'
import { type PlannedActivityMetric, plannedActivity } from './tables/planning'
import { customPlanPhase, type PlanCategory, plan } from './tables/plans'
import type { WorkoutRecord } from './tables/rides'

export class PlannedActivityEntity extends entityOf(plannedActivity) {
  declare readonly originalWorkout?: WorkoutEntity | null
  declare readonly workout?: WorkoutEntity | null
  declare readonly workoutRecord?: PlainEntity<WorkoutRecord> | null
  declare readonly metrics?: readonly PlainEntity<PlannedActivityMetric>[]
}

export class PlanEntity extends entityOf(plan) {
  declare readonly planCategory?: PlainEntity<PlanCategory> | null
}

export class CustomPlanPhaseEntity extends entityOf(customPlanPhase) {
  declare readonly plan?: PlanEntity | null

  get planName(): string | undefined {
    return this.plan?.name
  }
}
