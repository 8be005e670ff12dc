import type { DateTime, Duration } from 'luxon'
import { observable, runInAction } from 'mobx'
import { describeError } from '../../core/logging/errors'
import { modelOf } from '../../db/model'
import type { PlannedActivity } from '../../db/tables/planning'
import { type WorkoutRecord as WorkoutRecordRow, workoutRecord } from '../../db/tables/rides'
import type { WorkoutRecommendation } from '../../enums/progression'
import { isFtpTestWorkout, isRampTest, isSurveyExcludedWorkout } from '../ftp'
import { percentOf } from '../helpers/numbers'
import { workoutIntensity } from '../helpers/stress'
import { workoutRecommendation } from '../workouts/recommendation'
import type { PartialWorkout, WorkoutEntity } from '../workouts/workout'

/** Where a ride finds what belongs to it. What isn't there yet is null, and comes to whoever follows it. */
export interface RideRelations {
  workout(workoutId: number): PartialWorkout | WorkoutEntity | null
  /** The planned activity that the ride has completed. */
  plannedActivity(rideId: string): PlannedActivity | null
  loadPlannedActivities(): Promise<void>
  /** What the ride did to the member's level in the zone of its workout. */
  progressionChange(rideId: string): Promise<{ fromProgressionLevel: number | null } | null>
  /** The member's. */
  readonly timeZone: string
  readonly language: string
}

/** A ride: one that is being recorded here, or any of the member's from here and elsewhere. */
export class WorkoutRecord extends modelOf(workoutRecord) {
  /** Undefined until somebody asks for it. */
  readonly #progressionChange = observable.box<{ fromProgressionLevel: number | null } | null>(undefined, { deep: false })
  #hasAskedForChange = false

  constructor(
    row: WorkoutRecordRow,
    private readonly relations: RideRelations | null = null,
  ) {
    super(row)
  }

  /** A ride outside has a name of its own. */
  get name(): string {
    return this.outsideWorkoutName ?? this.workout?.name ?? ''
  }

  get isExternal(): boolean {
    return this.isOutside
  }

  get isRampTest(): boolean {
    return isRampTest(this.workoutId)
  }

  get isFTPTest(): boolean {
    return isFtpTestWorkout(this.workoutId)
  }

  get isIntroRide(): boolean {
    return isSurveyExcludedWorkout(this.workoutId)
  }

  /** The start, where the member lives. Its date is the day that the ride counts for. */
  get renderDate(): DateTime {
    return this.relations ? this.dateTime.setZone(this.relations.timeZone).setLocale(this.relations.language) : this.dateTime
  }

  get displayDuration(): Duration {
    return this.activeDuration ?? this.duration
  }

  /** 0 where FTP or power is unknown. */
  get intensityFactor(): number {
    const { normalizedPower, ftp } = this
    return ftp > 0 && normalizedPower !== null && normalizedPower > 0 ? normalizedPower / ftp : 0
  }

  get intensity(): number | null {
    return this.intensityFactor === 0 ? null : workoutIntensity(this.intensityFactor, this.displayDuration)
  }

  // What belongs to it

  get workout(): PartialWorkout | WorkoutEntity | null {
    return this.#workoutOf(this.workoutId)
  }

  get matchedActivity(): PlannedActivity | null {
    return this.relations?.plannedActivity(this.id) ?? null
  }

  /** For those who need to know now whether there is one. */
  async loadPlannedActivityService(): Promise<void> {
    await this.relations?.loadPlannedActivities()
  }

  get workoutOrMatchedActivityWorkout(): PartialWorkout | WorkoutEntity | null {
    return this.workout ?? this.#workoutOf(this.matchedActivity?.workoutId ?? null)
  }

  /** A workout of ours that was ridden outside. */
  get isOutsideGfWorkout(): boolean {
    return this.isOutside && (this.matchedActivity?.workoutId ?? null) !== null
  }

  // What the workout had asked for

  get potentialIntensityFactor(): number | null {
    return this.workout?.intensityFactor ?? null
  }

  get potentialIntensity(): number | null {
    return this.workout?.intensity ?? null
  }

  get potentialTss(): number | null {
    return this.workout?.tss ?? null
  }

  get potentialKj(): number | null {
    return this.workout && percentOf(this.workout.averageFtpPercent, this.ftp)
  }

  /** How hard the workout was for the member as they were before the ride. */
  get difficultyRating(): WorkoutRecommendation | null {
    if (!this.#hasAskedForChange) void this.#askForChange()
    const change = this.#progressionChange.get()
    const workout = this.workoutOrMatchedActivityWorkout
    return change && workout ? workoutRecommendation(workout.type, workout.progressionLevel, change.fromProgressionLevel) : null
  }

  #workoutOf(workoutId: number | null) {
    return workoutId === null ? null : (this.relations?.workout(workoutId) ?? null)
  }

  async #askForChange() {
    this.#hasAskedForChange = true
    try {
      const change = (await this.relations?.progressionChange(this.id)) ?? null
      runInAction(() => this.#progressionChange.set(change))
    } catch (error) {
      this.#hasAskedForChange = false
      console.error(`What ride ${this.id} changed can't be read: ${describeError(error)}`)
    }
  }
}
