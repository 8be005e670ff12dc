import type { MemberWorkoutRow, WorkoutRow, WorkoutTranslationRow } from '../../db/tables/workouts'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import type { MemberWorkout } from './services'
import type { Workout } from './workout'

/** All workouts on this computer, for screens that can't wait for the database. */
export class WorkoutStore extends WindowStore<WorkoutRow, Workout> {
  constructor(private readonly db: Pick<DomainDbContext, 'workouts' | 'outsideWorkouts'>) {
    super(db.workouts)
  }

  /** Returns the inside workout to which the given outside workout belongs. */
  originalWorkoutGetter(outsideWorkoutId: number): Workout | null {
    return this.set.getAllFromCache('outsideEquivalentId', outsideWorkoutId).find((workout) => workout.isInside) ?? null
  }

  outsideWorkoutFor(workout: Workout): Workout | null {
    return this.db.outsideWorkouts.for(workout)
  }

  /** Texts of the workout in the member's language. Null for English, and until they are loaded. */
  translationFor(workoutId: number): WorkoutTranslationRow | null {
    return this.getOrFetch(workoutId)?.translation ?? null
  }
}

/** The workouts that the member may ride, for screens that can't wait for the database. */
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
