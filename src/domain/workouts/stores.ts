import type { MemberWorkoutRow, WorkoutRow, WorkoutTranslationRow } from '../../db/tables/workouts'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import type { MemberWorkout } from './services'
import type { Workout } from './workout'

/** Every workout of this computer. */
export class WorkoutStore extends WindowStore<WorkoutRow, Workout> {
  constructor(private readonly db: Pick<DomainDbContext, 'workouts' | 'outsideWorkouts'>) {
    super(db.workouts)
  }

  /** The workout that is ridden outside as this one. */
  originalWorkoutGetter(outsideWorkoutId: number): Workout | null {
    return this.set.getAllFromCache('outsideEquivalentId', outsideWorkoutId).find((workout) => workout.isInside) ?? null
  }

  outsideWorkoutFor(workout: Workout): Workout | null {
    return this.db.outsideWorkouts.for(workout)
  }

  /** Null in English, and until it has been read. */
  translationFor(workoutId: number): WorkoutTranslationRow | null {
    return this.getOrFetch(workoutId)?.translation ?? null
  }
}

/** Which workouts are the member's. */
export class MemberWorkoutStore extends WindowStore<MemberWorkoutRow, MemberWorkout> {
  constructor(db: Pick<DomainDbContext, 'memberWorkouts'>) {
    super(db.memberWorkouts)
  }

  forWorkout(workoutId: number): MemberWorkout | null {
    return this.set.getAllFromCache('workoutId', workoutId)[0] ?? null
  }

  get entitiesCount(): number {
    return this.entityList.length
  }

  /** Those that can be ridden inside. */
  get workoutList(): MemberWorkout[] {
    return this.entityList.filter(({ workout }) => workout?.isInside && workout.coursePoints)
  }

  get recoveryWorkouts(): MemberWorkout[] {
    return this.entityList.filter(({ workout }) => workout?.isRecovery)
  }
}
