import { DateTime } from 'luxon'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { modelOf } from '../../db/model'
import { type MemberWorkoutRow, memberWorkout, type WorkoutFavoriteRow, type WorkoutRow, workoutFavorite } from '../../db/tables/workouts'
import { EntityStoreService } from '../../members/entity-store'
import type { DomainDbContext } from '../context'
import { FtpTestWorkouts } from '../ftp'
import type { Workout } from './workout'

/** All workouts on this computer. */
export class WorkoutService extends EntityStoreService<WorkoutRow, Workout> {
  constructor(db: Pick<DomainDbContext, 'workouts'>) {
    super(db.workouts)
  }
}

/** Links a workout to the member: one of the catalogue that they may ride, or one that they made. */
export class MemberWorkout extends modelOf(memberWorkout) {
  declare readonly workout?: Workout | null
}

export class MemberWorkoutService extends EntityStoreService<MemberWorkoutRow, MemberWorkout> {
  constructor(
    private readonly db: Pick<DomainDbContext, 'memberWorkouts' | 'workouts'>,
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {
    super(db.memberWorkouts)
  }

  /** The member's workouts by workout id. */
  get workoutMap(): ReadonlyMap<number, MemberWorkout> {
    return new Map(this.entityList.map((entity) => [entity.workoutId, entity]))
  }

  /** The member's inside workouts, as far as they are loaded. */
  get workoutList(): MemberWorkout[] {
    // Load all workouts at once: loading thousands one by one would recompute the list each time.
    this.db.workouts.load().catch((error) => this.log.log('Failed to load workouts:', error))
    return this.entityList.filter(({ workout }) => workout?.isInside)
  }

  /** The ramp test. Null until `getRampTest` has loaded it. */
  get rampTest(): MemberWorkout | null {
    return this.findWorkoutById(FtpTestWorkouts.RampTest)
  }

  async getRampTest(): Promise<MemberWorkout | null> {
    await this.fetchMemberWorkouts(FtpTestWorkouts.RampTest)
    return this.rampTest
  }

  async fetchMemberWorkouts(workoutId: number): Promise<MemberWorkout[]> {
    return (await this.set.held?.read('workoutId', [workoutId])) ?? []
  }

  findWorkoutById(workoutId: number): MemberWorkout | null {
    return this.set.getAllFromCache('workoutId', workoutId)[0] ?? null
  }
}

export class WorkoutFavorite extends modelOf(workoutFavorite) {}

/** The member's favourite workouts. Their ids are those of the workouts. */
export class WorkoutFavoriteService extends EntityStoreService<WorkoutFavoriteRow, WorkoutFavorite> {
  constructor(db: Pick<DomainDbContext, 'workoutFavorites'>) {
    super(db.workoutFavorites)
  }

  isFavorite(workoutId: number): boolean {
    return this.entities.get(workoutId)?.value ?? false
  }

  /** Changes the favourite at once and undoes that if saving fails. The next sync sends it to the web service. */
  async updateWorkoutFavorite(workoutId: number, value: boolean): Promise<void> {
    const { memberId } = this
    if (memberId === null) return
    const changes = { value, isSynchronized: false, updated: DateTime.utc() }
    const favorite = this.entities.get(workoutId) ?? this.set.newObject({ id: workoutId, memberId, ...changes })
    const before = favorite.row
    favorite.assign(changes)
    try {
      await this.set.save(favorite)
    } catch (error) {
      favorite.assign(before)
      throw error
    }
  }

  async getOrCreate(workoutId: number): Promise<WorkoutFavorite | null> {
    if (!(await this.get(workoutId))) await this.updateWorkoutFavorite(workoutId, false)
    return this.entities.get(workoutId) ?? null
  }
}
