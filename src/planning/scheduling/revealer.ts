import type { WorkoutStore } from '../../domain/workouts/stores'
import { PlannedActivityStatus } from '../../enums/planning'
import { RequestStatus } from '../../enums/services'
import type { PlannedActivityService } from '../planned-activities'
import type { CalendarSchedulingService } from './calendar-scheduling-service'

/** Shows the member a planned workout that was hidden so far, or gives them another in its place. Fails when that can't be saved. */
export class PlannedActivityRevealer {
  constructor(
    private readonly planned: Pick<PlannedActivityService, 'get'>,
    private readonly scheduling: Pick<CalendarSchedulingService, 'savePlannedActivityInBackground'>,
    private readonly workouts: Pick<WorkoutStore, 'fetchById'>,
  ) {}

  /** Answers the new workout's name; "" when it isn't known. */
  async replacePlannedActivity(id: string, workoutId: number): Promise<string> {
    await this.#reveal(id, { workoutId }, true)
    return (await this.workouts.fetchById(workoutId))?.name ?? ''
  }

  async setActivityToRevealed(id: string): Promise<void> {
    await this.#reveal(id)
  }

  async #reveal(id: string, changes: { workoutId?: number } = {}, hideBanner = false) {
    const activity = await this.planned.get(id)
    if (!activity) throw new Error(`PlannedActivity with id ${id} not found.`)
    const revealed = activity.clone({ ...changes, status: PlannedActivityStatus.Revealed })
    const { status, error } = await this.scheduling.savePlannedActivityInBackground(revealed, hideBanner)
    if (status === RequestStatus.Error) throw new Error(String(error))
  }
}
