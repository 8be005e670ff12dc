import type { DateTime, Duration } from 'luxon'
import { modelOf } from '../../db/model'
import { cyclingProgressionLevelsHistory } from '../../db/tables/progression'
import { workoutRecord } from '../../db/tables/rides'
import type { WorkoutRecommendation } from '../../enums/progression'
import type { PlannedActivity } from '../../planning/planned-activity'
import { isFtpTestWorkout, isRampTest, isSurveyExcludedWorkout } from '../ftp'
import { percentOf } from '../helpers/numbers'
import { workoutIntensity } from '../helpers/stress'
import type { CyclingProgressionLevelsHistory } from '../progression/history'
import { workoutRecommendation } from '../workouts/recommendation'
import type { Workout } from '../workouts/workout'

/** A ride of the member: being recorded, recorded earlier, or imported. */
export class WorkoutRecord extends modelOf(workoutRecord) {
  declare readonly workout?: Workout | null
  /** Planned activity that this ride completed. */
  declare readonly matchedActivity?: PlannedActivity | null

  /** Name of the ride: that of its workout. Outside rides have a name of their own. */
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

  /** Start of the ride in the member's time zone. The calendar shows the ride on that day. */
  get renderDate(): DateTime {
    const { timezoneId, translationService } = this.context ?? {}
    return timezoneId ? this.dateTime.setZone(timezoneId).setLocale(translationService!.selectedLanguage) : this.dateTime
  }

  get displayDuration(): Duration {
    return this.activeDuration ?? this.duration
  }

  /** Intensity of the ride: normalized power divided by FTP. 0 if either is unknown. */
  get intensityFactor(): number {
    const { normalizedPower, ftp } = this
    return ftp > 0 && normalizedPower !== null && normalizedPower > 0 ? normalizedPower / ftp : 0
  }

  get intensity(): number | null {
    return this.intensityFactor === 0 ? null : workoutIntensity(this.intensityFactor, this.displayDuration)
  }

  // Related workouts

  get workoutOrMatchedActivityWorkout(): Workout | null {
    return this.workout ?? this.matchedActivity?.workout ?? null
  }

  /** True for a workout of the catalogue that was ridden outside. */
  get isOutsideGfWorkout(): boolean {
    return this.isOutside && (this.matchedActivity?.workoutId ?? null) !== null
  }

  // Figures that the workout asked for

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
    return this.workout ? percentOf(this.workout.averageFtpPercent, this.ftp) : null
  }

  /** How hard the ridden workout was, compared with the member's level before the ride. Null until the web service has computed that. */
  get difficultyRating(): WorkoutRecommendation | null {
    const workout = this.workoutOrMatchedActivityWorkout
    const history = this.context?.set(cyclingProgressionLevelsHistory)?.whole as
      | readonly CyclingProgressionLevelsHistory[]
      | null
      | undefined
    const entry = history?.find(
      ({ workoutRecordId, progressionId }) => workoutRecordId === this.id && progressionId === workout?.progressionId,
    )
    return workout && entry ? workoutRecommendation(workout.type, workout.progressionLevel, entry.levelBefore) : null
  }
}
