import type { WorkoutStore } from '../../../domain/workouts/stores'
import type { PlannedActivityRevealer } from '../../../planning/scheduling/revealer'

/** Which workout the web service has found for a hidden one. */
export interface RevealData {
  plannedActivityId: string
  originalWorkoutId: number
  idealWorkoutId: number
  isPlannedActivityRevealed: boolean
}

/** Gives members the workouts that were found for them, in place of those that they haven't seen yet. */
export class IdealWorkouts {
  constructor(
    private readonly workouts: Pick<WorkoutStore, 'fetchById'>,
    private readonly revealer: Pick<PlannedActivityRevealer, 'replacePlannedActivity' | 'setActivityToRevealed'>,
  ) {}

  /** Whoever was to ride outside stays there. Does nothing while either workout is unknown here. */
  async accept({ plannedActivityId, originalWorkoutId, idealWorkoutId }: RevealData): Promise<void> {
    const [original, ideal] = await Promise.all([originalWorkoutId, idealWorkoutId].map((id) => this.workouts.fetchById(id)))
    if (!original || !ideal) return
    const outsideId = original.isOutside && !ideal.isOutside ? ideal.outsideEquivalentId : null
    const outside = outsideId === null ? null : await this.workouts.fetchById(outsideId)
    await this.revealer.replacePlannedActivity(plannedActivityId, (outside ?? ideal).id)
  }

  /** Shows hidden workouts as they are. */
  async reveal(plannedActivityIds: readonly string[]): Promise<void> {
    await Promise.all(plannedActivityIds.map((id) => this.revealer.setActivityToRevealed(id)))
  }
}
