import { actionBound, computed, makeObservable, observable, observableRef, runInAction } from 'mobx'
import type { AlternateWorkoutsEndpoint } from '../../../api/endpoints/planning/workout-recommender'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { CyclingProgressionLevelService } from '../../../domain/progression/levels'
import { roundLevel } from '../../../domain/progression/zones'
import { workoutRecommendation, workoutRecommendationLabel } from '../../../domain/workouts/recommendation'
import type { MemberWorkoutStore } from '../../../domain/workouts/stores'
import type { Workout } from '../../../domain/workouts/workout'
import type { WorkoutLevelService } from '../../../domain/workouts/workout-levels'
import { MemberRole } from '../../../enums/member'
import { WorkoutRecommendation } from '../../../enums/progression'
import { translate } from '../../../members/locale/catalog'
import { numberText } from '../../../members/locale/number-text'
import type { MemberService } from '../../../members/member-service'
import type { SelectOption } from '../../kit/fields/select/select'
import { VirtualListDataSource } from '../../kit/virtual-list/virtual-list-data-source'
import { alternateMessages as messages } from '../messages'

export interface AlternatesServices {
  members: Pick<MemberService, 'current'>
  memberWorkouts: Pick<MemberWorkoutStore, 'forWorkout' | 'recoveryWorkouts'>
  levels: Pick<CyclingProgressionLevelService, 'entityList'>
  measuredLevels: Pick<WorkoutLevelService, 'loadPrimaryWorkoutLevels'>
  recommender: Pick<AlternateWorkoutsEndpoint, 'getAlternateWorkouts'>
  log: TaggedLogger
}

export interface DifficultyOption extends SelectOption<WorkoutRecommendation> {
  /** Text with the lowest and the highest level of workouts that have this difficulty for the member. */
  subLabel?: string
}

/** Value of the duration filter for workouts of any length. All durations in this file are in minutes. */
export const anyDuration = -1
const shortest = 30
const longest = 150
const durations = [anyDuration, shortest, 45, 60, 75, 90, 105, 120, 135, longest]

const { Recovery, Achievable, Productive, Stretch, Breakthrough } = WorkoutRecommendation
const difficulties = [Recovery, Achievable, Productive, Stretch, Breakthrough]

/** Loads workouts that the member could ride in place of another one, and filters them by duration and difficulty. */
export class WorkoutAlternatesViewModel extends VirtualListDataSource<Workout> {
  hasFailed = false
  isLoading = false
  alternates: readonly Workout[] = []
  duration = anyDuration
  difficulty: WorkoutRecommendation

  constructor(
    readonly original: Workout,
    private readonly services: AlternatesServices,
  ) {
    super()
    this.difficulty = this.#ownDifficulty
    makeObservable(this, {
      hasFailed: observable,
      isLoading: observable,
      alternates: observableRef,
      duration: observable,
      difficulty: observable,
      items: computed,
      durationOptions: computed,
      difficultyOptions: computed,
      chooseDuration: actionBound,
      chooseDifficulty: actionBound,
    })
  }

  getId = ({ id }: Workout) => id

  /**
   * Loads the alternative workouts. Without a level of the member in the training zone there's nothing to compare with, so it loads none.
   */
  async load(): Promise<void> {
    const { memberWorkouts, measuredLevels, recommender, log } = this.services
    const { original } = this
    const level = this.#memberLevelFor(original)
    runInAction(() => Object.assign(this, { hasFailed: false, isLoading: !!level }))
    if (!level) return
    try {
      const ids = (await recommender.getAlternateWorkouts(original.id, level, { cache: true })) ?? []
      const found = [...(this.comparesLevels ? [] : memberWorkouts.recoveryWorkouts), ...ids.map((id) => memberWorkouts.forWorkout(id))]
      const alternates = new Set(found.flatMap((one) => one?.workout ?? []).filter(({ id }) => id !== original.id))
      if (original.shouldUseWorkoutScoring) {
        await measuredLevels.loadPrimaryWorkoutLevels(...[original, ...alternates].map(({ id }) => id))
      }
      runInAction(() => {
        this.alternates = [...alternates]
        // The list first shows workouts as hard as the original one. How hard that is for the member may depend on measured levels, which
        // have only just been loaded.
        this.difficulty = this.#ownDifficulty
        const sameLength = original.duration.as('minutes')
        this.duration = durations.includes(sameLength) && this.#hasSome(sameLength) ? sameLength : anyDuration
        this.isLoading = false
      })
    } catch (error) {
      runInAction(() => Object.assign(this, { hasFailed: true, isLoading: false }))
      log.logWithIndexing('Fetch Recommendations Error', error)
    }
  }

  /** True for members who choose among workouts of about the same level, and so can't choose a difficulty. */
  get comparesLevels(): boolean {
    return this.services.members.current?.hasRole(MemberRole.RpeModelRecommendation) ?? false
  }

  /**
   * The alternative workouts that match the filters. "Achievable" ones are sorted from the highest level down, all others from the lowest
   * up.
   */
  get items(): readonly Workout[] {
    const direction = this.difficulty === Achievable ? -1 : 1
    const levelOf = ({ progressionLevel }: Workout) => progressionLevel ?? 0
    return this.alternates
      .filter((workout) => this.#matches(workout))
      .sort((one, other) => direction * (levelOf(one) - levelOf(other)) || one.name.localeCompare(other.name))
  }

  get durationOptions(): readonly SelectOption<number>[] {
    return durations.map((value) => ({ value, label: durationLabel(value), isDisabled: value !== anyDuration && !this.#hasSome(value) }))
  }

  get difficultyOptions(): readonly DifficultyOption[] {
    const level = this.#memberLevelFor(this.original)
    return difficulties.map((value) => ({
      value,
      label: workoutRecommendationLabel(value),
      ...(level && value !== Recovery && { subLabel: levelsText(value, level) }),
    }))
  }

  chooseDuration(duration: number) {
    this.duration = duration
  }

  /** Sets the filter for difficulty. If no workout of this difficulty has the chosen duration, workouts of all durations are shown. */
  chooseDifficulty(difficulty: WorkoutRecommendation) {
    if (!this.#hasSome(this.duration, difficulty)) this.duration = anyDuration
    this.difficulty = difficulty
  }

  #hasSome(duration: number, difficulty = this.difficulty): boolean {
    return this.alternates.some((workout) => this.#matches(workout, duration, difficulty))
  }

  #matches(workout: Workout, duration = this.duration, difficulty = this.difficulty): boolean {
    if (!hasDuration(workout, duration)) return false
    if (!this.comparesLevels) return this.#difficultyOf(workout) === difficulty
    const level = workout.progressionLevel
    const original = this.original.progressionLevel
    return !!level && !!original && Math.abs(roundLevel(level - original)) <= 1
  }

  get #ownDifficulty(): WorkoutRecommendation {
    const own = this.#difficultyOf(this.original)
    return difficulties.includes(own) ? own : Productive
  }

  #difficultyOf(workout: Workout): WorkoutRecommendation {
    return workoutRecommendation(workout.type, workout.progressionLevel, this.#memberLevelFor(workout))
  }

  #memberLevelFor({ progressionId }: Workout): number | undefined {
    return this.services.levels.entityList.find(({ id }) => id === progressionId)?.progressionLevel
  }
}

function hasDuration({ duration }: Workout, chosen: number): boolean {
  const minutes = duration.as('minutes')
  if (chosen === anyDuration) return true
  if (chosen === shortest) return minutes <= shortest
  return chosen === longest ? minutes >= longest : Math.abs(minutes - chosen) <= 5
}

function durationLabel(minutes: number): string {
  if (minutes === anyDuration) return translate(messages.allDurations)
  return translate(minutes === longest ? messages.minutesOrMore : messages.minutes, { minutes })
}

/** How far a workout's level is above the member's own, for each difficulty: the smallest and the largest difference. */
const ranges: Partial<Record<WorkoutRecommendation, [from: number, to: number]>> = {
  [Productive]: [0.1, 1],
  [Stretch]: [1.1, 2.5],
  [Breakthrough]: [2.6, 4.5],
}

function levelsText(difficulty: WorkoutRecommendation, level: number): string {
  const range = ranges[difficulty]
  const [from, to] = (range ? range.map((above) => level + above) : [1, level]).map((one) => numberText(one, 1)) as [string, string]
  return from === to ? translate(messages.level, { level: from }) : translate(messages.levels, { from, to })
}
