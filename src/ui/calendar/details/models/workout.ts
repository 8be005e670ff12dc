import { percentOf } from '../../../../domain/helpers/numbers'
import type { MemberWorkout } from '../../../../domain/workouts/services'
import type { Workout } from '../../../../domain/workouts/workout'
import { RideDetailViewModel } from './ride-detail'

/** Details of one of the member's workouts. All properties are empty until the workout itself is loaded. */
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

/** Details of a catalogue workout, whether or not the member has it. */
export class CatalogWorkoutListItemViewModel extends WorkoutListItemViewModel<Workout> {
  override get workout() {
    return this.item
  }
}
