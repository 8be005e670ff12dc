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

/** Tells that a member may ride a workout: one of the catalogue, or one that they made themselves. */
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

  /** The member's workouts for riding inside, as far as they are loaded. */
  get workoutList(): MemberWorkout[] {
    // Load all workouts at once: loading thousands one by one would compute this list anew each time.
    this.db.workouts.load().catch((error) => this.log.log('Failed to load workouts:', error))
    return this.entityList.filter(({ workout }) => workout?.isInside)
  }

  /** The workout that tests the rider's FTP by a slowly rising target power. Null until `getRampTest` has loaded it. */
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

/** The workouts that the member has marked as favourites. Each mark has the id of its workout. */
export class WorkoutFavoriteService extends EntityStoreService<WorkoutFavoriteRow, WorkoutFavorite> {
  constructor(db: Pick<DomainDbContext, 'workoutFavorites'>) {
    super(db.workoutFavorites)
  }

  isFavorite(workoutId: number): boolean {
    return this.entities.get(workoutId)?.value ?? false
  }

  /** Marks a workout as a favourite or removes the mark. Screens show that at once, and it's undone if saving fails. */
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
