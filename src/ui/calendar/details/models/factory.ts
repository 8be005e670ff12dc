import { Activity } from '../../../../domain/activities/activity'
import { WorkoutRecord } from '../../../../domain/rides/workout-record'
import { MemberWorkout } from '../../../../domain/workouts/services'
import type { Workout } from '../../../../domain/workouts/workout'
import { PlannedActivity } from '../../../../planning/planned-activity'
import { CompletedActivityViewModel } from './activity'
import { CalendarItemDetailViewModel } from './calendar-item'
import { ActivityViewModel } from './ride'
import type { DetailsServices, RideDetailViewModel } from './ride-detail'
import { CatalogWorkoutListItemViewModel, WorkoutListItemViewModel } from './workout'

/** Items that have a details panel. */
export type DetailsItem = Activity | MemberWorkout | PlannedActivity | Workout | WorkoutRecord

/** Creates the data for a details panel, from a workout, a planned activity, a ride or another activity. It needn't be disposed. */
export class DetailsViewModelFactory {
  constructor(private readonly services: DetailsServices) {}

  create(item: Activity): CompletedActivityViewModel
  create(item: DetailsItem): RideDetailViewModel
  create(item: DetailsItem): RideDetailViewModel {
    if (item instanceof Activity) return new CompletedActivityViewModel(item, this.services)
    if (item instanceof PlannedActivity) return new CalendarItemDetailViewModel(item, this.services)
    if (item instanceof WorkoutRecord) return new ActivityViewModel(item, this.services)
    if (item instanceof MemberWorkout) return new WorkoutListItemViewModel(item, this.services)
    return new CatalogWorkoutListItemViewModel(item, this.services)
  }
}
