import { percentOf } from '../../../../domain/helpers/numbers'
import type { MemberWorkout } from '../../../../domain/workouts/services'
import type { Workout } from '../../../../domain/workouts/workout'
import { RideDetailViewModel } from './ride-detail'

/** Data for the details panel of one of the member's workouts. All properties are empty until the workout itself is loaded. */
export class WorkoutListItemViewModel<Item extends MemberWorkout | Workout = MemberWorkout> extends RideDetailViewModel<Item> {
  get workout(): Workout | null {
    return (this.item as MemberWorkout).workout ?? null
  }

  override get isWorkout() {
    return true
  }

  override get isOutside() {
    return this.workout?.isOutside ?? false
  }

  get name() {
    return this.workout?.name ?? null
  }

  get duration() {
    return this.workout?.duration ?? null
  }

  get tss() {
    return this.workout?.tss ?? null
  }

  get intensity() {
    return this.workout?.intensity ?? null
  }

  get intensityFactor() {
    return this.workout?.intensityFactor ?? null
  }

  get kj() {
    return this.workout?.averageFtpPercent ? percentOf(this.workout.averageFtpPercent, this.memberFtp) : null
  }
}

/** Data for the details panel of a workout from the catalogue, whether or not it's among the member's workouts. */
export class CatalogWorkoutListItemViewModel extends WorkoutListItemViewModel<Workout> {
  override get workout() {
    return this.item
  }
}
