import { modelOf, type PlainModel } from '../../db/model'
import {
  type MemberWorkoutRow,
  type WorkoutFavoriteRow,
  type WorkoutInterval,
  type WorkoutTranslationRow,
  workout,
} from '../../db/tables/workouts'
import { WorkoutType } from '../../enums/activity'
import { MemberRole } from '../../enums/member'
import { ProgressionId } from '../../enums/progression'
import type { DomainDbContext } from '../context'
import { isRampTest } from '../ftp'
import { workoutIntensity } from '../helpers/stress'
import type { WorkoutLevel, WorkoutLevels } from './workout-levels'
import { type CoursePoint, isWholeWorkoutInterval, parseCoursePoints } from './workout-text'

/** A workout from the catalogue, or one that a member made. Its texts are translated as soon as the translation is loaded. */
export class Workout extends modelOf(workout) {
  declare readonly memberWorkout?: PlainModel<MemberWorkoutRow> | null
  declare readonly favorite?: PlainModel<WorkoutFavoriteRow> | null
  declare readonly measuredLevels?: WorkoutLevels | null
  /** Texts of the workout in the member's language. Null for members who read English. */
  declare readonly translation?: PlainModel<WorkoutTranslationRow> | null

  /** True for a workout that a member made. Those of the catalogue have the creator 1. */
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

  /** Intervals of the workout; null if it has none. */
  get workoutIntervals(): WorkoutInterval[] | null {
    return this.intervals?.length ? filterWorkoutIntervals(this.intervals) : null
  }

  // The following texts are translated. If there is no translation, they are the original ones.

  get displayDescription(): string {
    return this.#text('description')
  }

  get displayGoals(): string {
    return this.#text('goals')
  }

  get displayAlternateDescription(): string {
    return this.#text('alternateDescription')
  }

  /** Translated texts that the rider sees during the workout, in the same order as the original ones. */
  get textData(): { text: string }[] {
    return textDataIn(this.translation ?? null)
  }

  #text(column: 'description' | 'goals' | 'alternateDescription'): string {
    return this[column] || (this.storedIn(column) as string | null) || ''
  }

  // Outside version

  get outsideWorkout(): Workout | null {
    return this.isRampTest ? null : ((this.context as DomainDbContext | undefined)?.outsideWorkouts.for(this) ?? null)
  }

  get hasOutside(): boolean {
    return this.isOutside || this.outsideEquivalentId !== null || this.outsideWorkout !== null
  }

  // Difficulty

  /** True if the member sees the levels that the web service has measured for workouts, instead of those in the catalogue. */
  get shouldUseWorkoutScoring(): boolean {
    return this.context?.memberService.current?.hasRole?.(MemberRole.WorkoutScoring) ?? false
  }

  /** How hard the workout is in its main training zone, as the web service has measured it. Null until it's loaded. */
  get primaryLevel(): WorkoutLevel | null {
    return this.measuredLevels?.primary ?? null
  }

  get levels(): readonly WorkoutLevel[] | null {
    return this.measuredLevels?.list ?? null
  }

  /**
   * The training zone for which the workout is made; null for tests. For members with measured levels it may differ from the catalogue's.
   */
  get progressionId(): ProgressionId | null {
    if (this.isTest || this.isRampTest) return null
    return this.shouldUseWorkoutScoring ? (this.primaryLevel?.progressionId ?? null) : (this.read('progressionId') as ProgressionId | null)
  }

  /** Like `progressionId`, but `Missing` instead of null, for screens that always need a training zone. */
  get displayProgressionId(): ProgressionId {
    return this.progressionId ?? ProgressionId.Missing
  }

  get progressionLevel(): number | null {
    if (this.isTest || this.isRampTest) return null
    return this.shouldUseWorkoutScoring ? (this.primaryLevel?.value ?? null) : (this.read('progressionLevel') as number | null)
  }

  get aiWorkoutDetails() {
    const { duration, intensityFactor, profileId, progressionId, tss } = this
    return profileId === null || progressionId === null ? null : { duration, intensityFactor, profileId, progressionId, tss }
  }
}

/** Intervals of a workout that are shown during the ride: without the one over the whole workout, and without those inside of others. */
export function filterWorkoutIntervals<T extends WorkoutInterval>(intervals: readonly T[]): T[] {
  const kept: T[] = []
  const longestFirst = intervals.filter((one) => !isWholeWorkoutInterval(one)).sort((a, b) => a.start - b.start || b.end - a.end)
  for (const one of longestFirst) {
    if (!kept.some((outer) => one.start >= outer.start && one.end <= outer.end)) kept.push(one)
  }
  return kept
}

/** The texts in a workout's translation. Empty if they aren't stored as a JSON list. */
export function textDataIn(translation: Pick<WorkoutTranslationRow, 'textData'> | null): { text: string }[] {
  try {
    const texts = JSON.parse(translation?.textData || '[]')
    return Array.isArray(texts) ? texts : []
  } catch {
    return []
  }
}
