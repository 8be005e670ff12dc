import type { MemberWorkoutRow, WorkoutRow, WorkoutTranslationRow } from '../../db/tables/workouts'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import type { MemberWorkout } from './services'
import type { Workout } from './workout'

/** All workouts on this computer, for screens that read synchronously. */
export class WorkoutStore extends WindowStore<WorkoutRow, Workout> {
  constructor(private readonly db: Pick<DomainDbContext, 'workouts' | 'outsideWorkouts'>) {
    super(db.workouts)
  }

  /** The inside workout whose outside version is the given one. */
  originalWorkoutGetter(outsideWorkoutId: number): Workout | null {
    return this.set.getAllFromCache('outsideEquivalentId', outsideWorkoutId).find((workout) => workout.isInside) ?? null
  }

  outsideWorkoutFor(workout: Workout): Workout | null {
    return this.db.outsideWorkouts.for(workout)
  }

  /** Translated texts of the workout. Null for English, and until they are loaded. */
  translationFor(workoutId: number): WorkoutTranslationRow | null {
    return this.getOrFetch(workoutId)?.translation ?? null
  }
}

/** The member's workouts, for screens that read synchronously. */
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

  /** The member's workouts that can be ridden inside. */
  get workoutList(): MemberWorkout[] {
    return this.entityList.filter(({ workout }) => workout?.isInside && workout.coursePoints)
  }

  get recoveryWorkouts(): MemberWorkout[] {
    return this.entityList.filter(({ workout }) => workout?.isRecovery)
  }
}
