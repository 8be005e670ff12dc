import { lazyEntity } from '../../db/lazy-entity'
import { type Model, modelOf, type PlainModel } from '../../db/model'
import type { TableShape } from '../../db/shapes'
import {
  type MemberWorkout,
  type PartialWorkout as PartialWorkoutRow,
  partialWorkout,
  type WorkoutFavorite,
  type WorkoutInterval,
  type Workout as WorkoutRow,
  type WorkoutTranslation,
  workout,
} from '../../db/tables/workouts'
import { WorkoutType } from '../../enums/activity'
import { MemberRole } from '../../enums/member'
import type { ProgressionId } from '../../enums/progression'
import { isRampTest } from '../ftp'
import { workoutIntensity } from '../helpers/stress'
import type { WorkoutService } from './services'
import type { WorkoutLevel, WorkoutLevelService } from './workout-levels'
import { type CoursePoint, isWholeWorkoutInterval, parseCoursePoints } from './workout-text'

/** A row of the catalogue, with the rows of other tables that belong to it. */
export class WorkoutEntity extends withWorkoutRules(modelOf(workout)) {
  declare readonly memberWorkout?: PlainModel<MemberWorkout> | null
  declare readonly favorite?: PlainModel<WorkoutFavorite> | null

  /** Null for a workout without any. */
  get workoutIntervals(): WorkoutInterval[] | null {
    return this.intervals?.length ? filterWorkoutIntervals(this.intervals) : null
  }
}

/** A workout without its long texts, for lists. */
export class PartialWorkout extends workoutModelOf(partialWorkout) {}

/** All of a workout, with its texts in the member's language. */
export class Workout extends workoutModelOf(workout) {
  get workoutIntervals(): WorkoutInterval[] | null {
    return this.intervals?.length ? filterWorkoutIntervals(this.intervals) : null
  }

  /** Null for members who read English, and until it has been read. */
  get translation(): WorkoutTranslation | null {
    return this.workoutService?.translations.find(this.id) ?? null
  }

  get displayDescription(): string {
    return this.translation?.description || this.description || ''
  }

  get displayGoals(): string {
    return this.translation?.goals || this.goals || ''
  }

  get displayAlternateDescription(): string {
    return this.translation?.alternateDescription || this.alternateDescription || ''
  }

  /** The texts that are shown during the ride, in the order of the workout's own. */
  get textData(): { text: string }[] {
    return textDataIn(this.translation)
  }
}

/** What the player rides: without the interval over everything, and without those that lie within another. */
export function filterWorkoutIntervals<T extends WorkoutInterval>(intervals: readonly T[]): T[] {
  const kept: T[] = []
  const longestFirst = intervals.filter((one) => !isWholeWorkoutInterval(one)).sort((a, b) => a.start - b.start || b.end - a.end)
  for (const one of longestFirst) {
    if (!kept.some((outer) => one.start >= outer.start && one.end <= outer.end)) kept.push(one)
  }
  return kept
}

/** None where a translation holds no list. */
export function textDataIn(translation: Pick<WorkoutTranslation, 'textData'> | null): { text: string }[] {
  try {
    const texts = JSON.parse(translation?.textData || '[]')
    return Array.isArray(texts) ? texts : []
  } catch {
    return []
  }
}

interface OutsideCandidate extends Pick<WorkoutRow, 'outsideEquivalentId' | 'progressionId' | 'progressionLevel' | 'duration'> {
  readonly isOutside: boolean
}

/**
 * How a workout is ridden outside: the version that it names, else one that trains the same and lasts a little longer, since
 * outside workouts come in half hours from one hour on.
 */
export function outsideWorkoutFor<T extends OutsideCandidate>(workout: OutsideCandidate, held: ReadonlyMap<number, T>): T | null {
  if (workout.isOutside) return null
  const named = workout.outsideEquivalentId === null ? undefined : held.get(workout.outsideEquivalentId)
  if (named) return named
  const minutes = Math.max(60, Math.ceil(workout.duration.as('minutes') / 30) * 30)
  const isSimilar = (other: T) =>
    other.isOutside &&
    other.duration.as('minutes') === minutes &&
    other.progressionId === workout.progressionId &&
    other.progressionLevel === workout.progressionLevel
  for (const other of held.values()) if (isSimilar(other)) return other
  return null
}

type Facts = Pick<WorkoutRow, 'id' | 'creatorId' | 'type' | 'coursePoints' | 'duration' | 'intensityFactor'>

/** The rules that hold for a workout in every form. */
function withWorkoutRules<Form extends new (...args: any[]) => Facts>(Form: Form) {
  return class extends Form {
    /** Everything that a member made is custom. */
    get isCustom(): boolean {
      return this.creatorId !== 1
    }

    get isOutside(): boolean {
      return this.type === WorkoutType.Outside
    }

    get isInside(): boolean {
      return !this.isOutside
    }

    get isTest(): boolean {
      return this.type === WorkoutType.Test
    }

    get isWarmup(): boolean {
      return this.type === WorkoutType.Warmup
    }

    get isRecovery(): boolean {
      return this.type === WorkoutType.ActiveRecovery
    }

    get isRampTest(): boolean {
      return isRampTest(this.id)
    }

    get points(): CoursePoint[] {
      return parseCoursePoints(this.coursePoints)
    }

    get intensity(): number {
      return workoutIntensity(this.intensityFactor, this.duration)
    }
  }
}

/** The class of a workout that a service holds. */
function workoutModelOf<R extends PartialWorkoutRow>(shape: TableShape<R>) {
  class WorkoutModel extends withWorkoutRules(modelOf(shape as unknown as TableShape<PartialWorkoutRow>)) {
    constructor(
      row: PartialWorkoutRow,
      protected readonly workoutService: WorkoutService | null = null,
      protected readonly workoutLevelService: WorkoutLevelService | null = null,
    ) {
      super(row)
    }

    get fullWorkout(): Workout | null {
      return lazyEntity(this.workoutService, this.id)
    }

    get outsideWorkout(): Workout | null {
      return this.workoutService && !this.isRampTest ? outsideWorkoutFor(this, this.workoutService.entities) : null
    }

    get hasOutside(): boolean {
      return this.isOutside || this.outsideEquivalentId !== null || this.outsideWorkout !== null
    }

    /** These members see the levels that are measured for each zone, not those of the catalogue. */
    get shouldUseWorkoutScoring(): boolean {
      return this.workoutService?.memberService.current?.hasRole(MemberRole.WorkoutScoring) ?? false
    }

    /** Both kinds of levels are null until they have been read. */
    get primaryLevel(): WorkoutLevel | null {
      return this.workoutLevelService?.primaryLevelOf(this.id) ?? null
    }

    get levels(): readonly WorkoutLevel[] | null {
      return this.workoutLevelService?.levelsOf(this.id) ?? null
    }

    /** A test trains no zone. */
    get progressionId(): ProgressionId | null {
      return this.#progression?.progressionId ?? null
    }

    get progressionLevel(): number | null {
      return this.#progression?.progressionLevel ?? null
    }

    get #progression() {
      if (this.isTest || this.isRampTest) return null
      if (!this.shouldUseWorkoutScoring) return this.row
      const level = this.primaryLevel
      return level && { progressionId: level.progressionId, progressionLevel: level.value }
    }

    get aiWorkoutDetails() {
      const { duration, intensityFactor, profileId, progressionId, tss } = this
      return profileId === null || progressionId === null ? null : { duration, intensityFactor, profileId, progressionId, tss }
    }
  }
  return WorkoutModel as unknown as new (
    row: R,
    workoutService?: WorkoutService | null,
    workoutLevelService?: WorkoutLevelService | null,
  ) => WorkoutModel & Model<R> & R
}
