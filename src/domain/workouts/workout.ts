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

/** A workout of the catalogue or a member's own. Its texts are in the member's language once they have been read. */
export class Workout extends modelOf(workout) {
  declare readonly memberWorkout?: PlainModel<MemberWorkoutRow> | null
  declare readonly favorite?: PlainModel<WorkoutFavoriteRow> | null
  declare readonly measuredLevels?: WorkoutLevels | null
  /** None for members who read English. */
  declare readonly translation?: PlainModel<WorkoutTranslationRow> | null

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

  /** Null for a workout without any. */
  get workoutIntervals(): WorkoutInterval[] | null {
    return this.intervals?.length ? filterWorkoutIntervals(this.intervals) : null
  }

  // Texts. Where a translated one is empty, the original shows.

  get displayDescription(): string {
    return this.#text('description')
  }

  get displayGoals(): string {
    return this.#text('goals')
  }

  get displayAlternateDescription(): string {
    return this.#text('alternateDescription')
  }

  /** The texts that are shown during the ride, in the order of the workout's own. */
  get textData(): { text: string }[] {
    return textDataIn(this.translation ?? null)
  }

  #text(column: 'description' | 'goals' | 'alternateDescription'): string {
    return this[column] || (this.storedIn(column) as string | null) || ''
  }

  // How it's ridden outside

  get outsideWorkout(): Workout | null {
    return this.isRampTest ? null : ((this.context as DomainDbContext | undefined)?.outsideWorkouts.for(this) ?? null)
  }

  get hasOutside(): boolean {
    return this.isOutside || this.outsideEquivalentId !== null || this.outsideWorkout !== null
  }

  // How hard it is

  /** These members see the levels that are measured for each zone, not those of the catalogue. */
  get shouldUseWorkoutScoring(): boolean {
    return this.context?.memberService.current?.hasRole?.(MemberRole.WorkoutScoring) ?? false
  }

  /** Both kinds of levels are null until they have been read. */
  get primaryLevel(): WorkoutLevel | null {
    return this.measuredLevels?.primary ?? null
  }

  get levels(): readonly WorkoutLevel[] | null {
    return this.measuredLevels?.list ?? null
  }

  /** A test trains no zone. `row` has the catalogue's. */
  get progressionId(): ProgressionId | null {
    if (this.isTest || this.isRampTest) return null
    return this.shouldUseWorkoutScoring ? (this.primaryLevel?.progressionId ?? null) : (this.read('progressionId') as ProgressionId | null)
  }

  /** For screens that show a zone for every workout. */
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
export function textDataIn(translation: Pick<WorkoutTranslationRow, 'textData'> | null): { text: string }[] {
  try {
    const texts = JSON.parse(translation?.textData || '[]')
    return Array.isArray(texts) ? texts : []
  } catch {
    return []
  }
}
