import { computed } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import type { SignedInMember } from '../../db/context'
import type { MemberWorkout, Workout as WorkoutRow, WorkoutTranslation } from '../../db/tables/workouts'
import type { DomainDbContext } from '../context'
import { WindowStore } from '../window-store'
import type { WorkoutTranslations } from './translations'
import { outsideWorkoutFor, type WorkoutEntity } from './workout'

/** Every workout of this computer. */
export class WorkoutStore extends WindowStore<WorkoutRow, WorkoutEntity> {
  readonly #set: DomainDbContext['workouts']

  constructor(
    db: Pick<DomainDbContext, 'workouts'>,
    members: SignedInMember,
    bus: MessageBus,
    private readonly translations: Pick<WorkoutTranslations, 'find'>,
  ) {
    super(db.workouts, members, bus, 'workouts')
    this.#set = db.workouts
  }

  /** The workout that is ridden outside as this one. */
  originalWorkoutGetter(outsideWorkoutId: number): WorkoutEntity | null {
    return this.entityList.find((workout) => workout.isInside && workout.outsideEquivalentId === outsideWorkoutId) ?? null
  }

  outsideWorkoutFor(workout: WorkoutEntity): WorkoutEntity | null {
    return outsideWorkoutFor(workout, this.byId)
  }

  /** Null in English, and until it has been read. */
  translationFor(workoutId: number): WorkoutTranslation | null {
    return this.translations.find(workoutId)
  }

  protected override hold(row: WorkoutRow, held = this.#set.newObject(row as never)): WorkoutEntity {
    held.assign(row)
    return held
  }
}

/** Which workouts are the member's. */
export class MemberWorkoutStore extends WindowStore<MemberWorkout, MemberWorkout> {
  readonly #byWorkoutId = computed(() => new Map(this.entityList.map((row) => [row.workoutId, row])))

  constructor(
    db: Pick<DomainDbContext, 'memberWorkouts'>,
    members: SignedInMember,
    bus: MessageBus,
    private readonly workouts: WorkoutStore,
  ) {
    super(db.memberWorkouts, members, bus, 'member workouts')
  }

  forWorkout(workoutId: number): MemberWorkout | null {
    return this.#byWorkoutId.get().get(workoutId) ?? null
  }

  get entitiesCount(): number {
    return this.byId.size
  }

  /** Those that can be ridden inside. */
  get workoutList(): MemberWorkout[] {
    return this.#where((workout) => workout.isInside && !!workout.coursePoints)
  }

  get recoveryWorkouts(): MemberWorkout[] {
    return this.#where((workout) => workout.isRecovery)
  }

  protected override hold(row: MemberWorkout): MemberWorkout {
    return row
  }

  #where(isWanted: (workout: WorkoutEntity) => boolean): MemberWorkout[] {
    return this.entityList.filter((row) => {
      const workout = this.workouts.getOrFetch(row.workoutId)
      return workout !== null && isWanted(workout)
    })
  }
}
