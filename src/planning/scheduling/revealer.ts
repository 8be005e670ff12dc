import type { PlannedActivityRow } from '../../db/tables/planning'
import type { WorkoutStore } from '../../domain/workouts/stores'
import { PlannedActivityStatus } from '../../enums/planning'
import { RequestStatus } from '../../enums/services'
import type { PlannedActivityService } from '../planned-activities'
import { asPlanned } from '../planned-activity'
import type { CalendarSchedulingService } from './calendar-scheduling-service'

/**
 * Shows a workout to the member that the training plan has hidden until now, or replaces it by another. Throws when that can't be saved.
 */
export class PlannedActivityRevealer {
  constructor(
    private readonly planned: Pick<PlannedActivityService, 'get'>,
    private readonly scheduling: Pick<CalendarSchedulingService, 'savePlannedActivityInBackground'>,
    private readonly workouts: Pick<WorkoutStore, 'fetchById' | 'originalWorkoutGetter'>,
  ) {}

  /** Replaces a planned workout. Answers the new workout's name; "" if it isn't known. */
  async replacePlannedActivity(id: string, workoutId: number): Promise<string> {
    const workout = await this.workouts.fetchById(workoutId)
    const original = workout?.isOutside ? this.workouts.originalWorkoutGetter(workoutId) : null
    await this.#reveal(id, workout ? asPlanned(workout, original?.id ?? null) : { workoutId }, true)
    return workout?.name ?? ''
  }

  async setActivityToRevealed(id: string): Promise<void> {
    await this.#reveal(id)
  }

  async #reveal(id: string, changes: Partial<PlannedActivityRow> = {}, hideBanner = false) {
    const activity = await this.planned.get(id)
    if (!activity) throw new Error(`PlannedActivity with id ${id} not found.`)
    const revealed = activity.clone({ ...changes, status: PlannedActivityStatus.Revealed })
    const { status, error } = await this.scheduling.savePlannedActivityInBackground(revealed, hideBanner)
    if (status === RequestStatus.Error) throw new Error(String(error))
  }
}
