import { DateTime } from 'luxon'
import type { MessageBus } from '../../core/bus/message-bus'
import type { EntityChangeManager } from '../../db/changes'
import { lazyEntity } from '../../db/lazy-entity'
import { modelOf } from '../../db/model'
import type { MemberWorkoutRepository, PartialWorkoutRepository } from '../../db/repositories'
import {
  type MemberWorkout as MemberWorkoutRow,
  memberWorkout,
  type PartialWorkout as PartialWorkoutRow,
  type WorkoutFavorite as WorkoutFavoriteRow,
  type Workout as WorkoutRow,
  workoutFavorite,
} from '../../db/tables/workouts'
import type { MemberService } from '../../members/member-service'
import { type Credentials, EntityStoreService } from '../entity-store'
import { FtpTestWorkouts } from '../ftp'
import { MemberStoreService } from '../member-store'
import type { WorkoutTranslations } from './translations'
import { PartialWorkout, Workout } from './workout'
import type { WorkoutDataRepository } from './workout-data-repository'
import type { WorkoutLevelService } from './workout-levels'

/** Holds workouts with their texts. */
export class WorkoutService extends EntityStoreService<WorkoutRow, Workout> {
  constructor(
    repository: WorkoutDataRepository,
    bus: MessageBus,
    credentials: Credentials,
    entityChangeManager: EntityChangeManager,
    readonly memberService: Pick<MemberService, 'current'>,
    readonly translations: Pick<WorkoutTranslations, 'find'>,
    private readonly workoutLevels: WorkoutLevelService,
  ) {
    super(repository, bus, credentials, entityChangeManager)
  }

  protected override createDomainEntity(row: WorkoutRow): Workout {
    return new Workout(row, this, this.workoutLevels)
  }
}

/** Holds workouts as lists show them. */
export class PartialWorkoutService extends EntityStoreService<PartialWorkoutRow, PartialWorkout> {
  constructor(
    repository: PartialWorkoutRepository,
    bus: MessageBus,
    credentials: Credentials,
    entityChangeManager: EntityChangeManager,
    private readonly workouts: WorkoutService,
    private readonly workoutLevels: WorkoutLevelService,
  ) {
    super(repository, bus, credentials, entityChangeManager)
  }

  get recoveryWorkouts(): PartialWorkout[] {
    return this.entityList.filter((workout) => workout.isRecovery)
  }

  protected override createDomainEntity(row: PartialWorkoutRow): PartialWorkout {
    return new PartialWorkout(row, this.workouts, this.workoutLevels)
  }
}

/** One of the member's workouts: those of the catalogue that they may ride, and their own. */
export class MemberWorkout extends modelOf(memberWorkout) {
  constructor(
    row: MemberWorkoutRow,
    private readonly workouts: WorkoutService,
    private readonly partialWorkouts: PartialWorkoutService,
  ) {
    super(row)
  }

  /** Both are null until they have been read: derived values see them then. */
  get lazyPartialWorkout(): PartialWorkout | null {
    return lazyEntity(this.partialWorkouts, this.workoutId)
  }

  get lazyWorkout(): Workout | null {
    return lazyEntity(this.workouts, this.workoutId)
  }
}

export class MemberWorkoutService extends MemberStoreService<MemberWorkoutRow, MemberWorkout> {
  constructor(
    repository: MemberWorkoutRepository,
    bus: MessageBus,
    credentials: Credentials & { readonly isInitialized: boolean },
    entityChangeManager: EntityChangeManager,
    private readonly workouts: WorkoutService,
    private readonly partialWorkouts: PartialWorkoutService,
  ) {
    super(repository, bus, credentials, entityChangeManager)
  }

  /** Under the ids of the workouts. */
  get workoutMap(): ReadonlyMap<number, MemberWorkout> {
    return new Map(this.entityList.map((entity) => [entity.workoutId, entity]))
  }

  /** Those that are ridden inside and have been read. */
  get workoutList(): MemberWorkout[] {
    const { entities, loaded } = this.partialWorkouts
    // Read one by one, thousands of them would each make the list anew.
    if (!loaded) void this.partialWorkouts.load()
    return this.entityList.filter((entity) => entities.get(entity.workoutId)?.isInside)
  }

  /** Null until `getRampTest` has found it. */
  get rampTest(): MemberWorkout | null {
    return this.findWorkoutById(FtpTestWorkouts.RampTest)
  }

  async getRampTest(): Promise<MemberWorkout | null> {
    if (!this.rampTest) await this.fetchMemberWorkouts(FtpTestWorkouts.RampTest)
    return this.rampTest
  }

  fetchMemberWorkouts(workoutId: number): Promise<MemberWorkout[]> {
    return this.fetchEntities({ filter: { workoutId } })
  }

  findWorkoutById(workoutId: number): MemberWorkout | null {
    return this.entityList.find((entity) => entity.workoutId === workoutId) ?? null
  }

  protected override createDomainEntity(row: MemberWorkoutRow): MemberWorkout {
    return new MemberWorkout(row, this.workouts, this.partialWorkouts)
  }
}

export class WorkoutFavorite extends modelOf(workoutFavorite) {}

/** The member's favourites, under the ids of the workouts. */
export class WorkoutFavoriteService extends MemberStoreService<WorkoutFavoriteRow, WorkoutFavorite> {
  isFavorite(workoutId: number): boolean {
    return this.entities.get(workoutId)?.value ?? false
  }

  /** Shows at once, and is taken back if it can't be saved. The next sync tells the web service. */
  async updateWorkoutFavorite(workoutId: number, value: boolean): Promise<void> {
    const { memberId } = this
    if (memberId === null) return
    const held = this.entities.get(workoutId)
    const before = held?.row
    held?.assign({ value })
    const row = { id: workoutId, memberId, value, isSynchronized: false, updated: DateTime.utc() }
    try {
      await this.addOrUpdateEntity(new WorkoutFavorite(row))
    } catch (error) {
      if (before) held?.assign(before)
      throw error
    }
  }

  async getOrCreate(workoutId: number): Promise<WorkoutFavorite | null> {
    if (!(await this.get(workoutId))) await this.updateWorkoutFavorite(workoutId, false)
    return this.entities.get(workoutId) ?? null
  }

  protected override createDomainEntity(row: WorkoutFavoriteRow): WorkoutFavorite {
    return new WorkoutFavorite(row)
  }
}
