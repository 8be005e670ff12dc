import type { WorkoutStore } from '../../../domain/workouts/stores'
import type { PlannedActivityRevealer } from '../../../planning/scheduling/revealer'

/** The workout that the web service has chosen to replace a hidden one. */
export interface RevealData {
  plannedActivityId: string
  originalWorkoutId: number
  idealWorkoutId: number
  isPlannedActivityRevealed: boolean
}

/** Replaces hidden workouts with those that the web service has chosen for the member. */
export class IdealWorkouts {
  constructor(
    private readonly workouts: Pick<WorkoutStore, 'fetchById'>,
    private readonly revealer: Pick<PlannedActivityRevealer, 'replacePlannedActivity' | 'setActivityToRevealed'>,
  ) {}

  /** Replaces a hidden workout, an outside one with an outside one. Does nothing if either workout is unknown on this computer. */
  async accept({ plannedActivityId, originalWorkoutId, idealWorkoutId }: RevealData): Promise<void> {
    const [original, ideal] = await Promise.all([originalWorkoutId, idealWorkoutId].map((id) => this.workouts.fetchById(id)))
    if (!original || !ideal) return
    const outsideId = original.isOutside && !ideal.isOutside ? ideal.outsideEquivalentId : null
    const outside = outsideId === null ? null : await this.workouts.fetchById(outsideId)
    await this.revealer.replacePlannedActivity(plannedActivityId, (outside ?? ideal).id)
  }

  /** Shows hidden workouts to the member without replacing them. */
  async reveal(plannedActivityIds: readonly string[]): Promise<void> {
    await Promise.all(plannedActivityIds.map((id) => this.revealer.setActivityToRevealed(id)))
  }
}
