import { isRampTest } from '../../domain/ftp'
import type { ActivityDataService } from '../../domain/rides/file/ride-file'
import type { WorkoutRecordStore } from '../../domain/rides/workout-record-store'
import type { WorkoutDataRepository } from '../../domain/workouts/workout-data-repository'
import { readWorkoutText, splitWorkoutText } from '../../domain/workouts/workout-text'
import { WorkoutType } from '../../enums/activity'
import type { MemberService } from '../../members/member-service'
import { courseForNewRide, courseForResumedRide } from '../course/ridden-workout'
import { rideFilesAreRepaired } from '../crashed-rides'
import type { PlayerInitResult, WorkoutInfo } from '../player-core'
import type { WorkoutTranslatedTexts } from './translated-texts'

/** The workout that the rider wants to ride, and on which screen they chose it. */
export interface NewRide
  extends Partial<Pick<PlayerInitResult, 'plannedActivityIdToAssociate' | 'recommendationReason' | 'groupSessionInfo'>> {
  readonly workoutId: number
  /** FTP in watts. */
  readonly basedOnFtp: number
}

type Reason = 'missing' | 'no-workout-id' | 'outside-ride' | 'different-member' | 'deleted' | 'ramp-test'

export class RideNotResumableError extends Error {
  override name = 'RideNotResumableError'

  constructor(
    readonly reason: Reason,
    message: string,
  ) {
    super(message)
  }
}

/** Loads everything that is needed to start a new ride or to resume one. */
export class RidePreparation {
  constructor(
    /** Data directory with the files of rides. Repairs of interrupted rides in it must end before one of them can be resumed. */
    private readonly files: object,
    private readonly workouts: Pick<WorkoutDataRepository, 'find' | 'readData'>,
    private readonly rides: Pick<WorkoutRecordStore, 'findRow' | 'markInUse' | 'markNotInUse'>,
    private readonly rideFiles: Pick<ActivityDataService, 'readData'>,
    private readonly members: Pick<MemberService, 'memberId'>,
    private readonly texts: Pick<WorkoutTranslatedTexts, 'getTranslatedTextData'>,
  ) {}

  async newRide({ workoutId, basedOnFtp, ...chosen }: NewRide): Promise<PlayerInitResult> {
    await rideFilesAreRepaired(this.files)
    const workout = await this.#workoutInfo(workoutId)
    const [text, translated] = await Promise.all([this.#readWorkout(workoutId), this.texts.getTranslatedTextData(workoutId)])
    return {
      plannedActivityIdToAssociate: null,
      recommendationReason: null,
      groupSessionInfo: null,
      ...chosen,
      course: courseForNewRide(text, workoutId, basedOnFtp, translated),
      guid: crypto.randomUUID(),
      workout,
      previouslyRecordedData: null,
      ftp: null,
      originalFtp: null,
    }
  }

  /** Loads an interrupted ride that the rider resumes. It's marked as being recorded, unless loading fails. */
  async resumedRide(workoutRecordId: string): Promise<PlayerInitResult> {
    await rideFilesAreRepaired(this.files)
    const guid = workoutRecordId.toLowerCase()
    await this.rides.markInUse(guid)
    const ride = await this.rides.findRow(guid)
    if (!ride) throw new RideNotResumableError('missing', `WorkoutRecord does not exist ${guid}`)
    try {
      const { workoutId, ftp, originalFtp } = ride
      const { memberId } = this.members
      if (workoutId === null) throw new RideNotResumableError('no-workout-id', `WorkoutRecord has no workoutId ${guid}`)
      if (ride.isOutside) throw new RideNotResumableError('outside-ride', `WorkoutRecord is an outside ride ${guid}`)
      if (ride.memberId !== memberId) {
        throw new RideNotResumableError('different-member', `WorkoutRecord belongs to a different member ${memberId} ${guid}`)
      }
      if (ride.isDeleted) throw new RideNotResumableError('deleted', `WorkoutRecord is deleted ${guid}`)
      const workout = await this.#workoutInfo(workoutId)
      if (workout.isRampTest) throw new RideNotResumableError('ramp-test', "Can't resume ramp tests.")
      const [text, translated] = await Promise.all([this.#readWorkout(workoutId), this.texts.getTranslatedTextData(workoutId)])
      const previouslyRecordedData = await this.rideFiles.readData(guid)
      return {
        course: courseForResumedRide(text, workoutId, previouslyRecordedData, originalFtp, translated),
        guid,
        workout,
        previouslyRecordedData,
        ftp,
        originalFtp,
        plannedActivityIdToAssociate: null,
        recommendationReason: null,
        groupSessionInfo: null,
      }
    } catch (error) {
      await this.rides.markNotInUse(guid)
      throw error
    }
  }

  async #workoutInfo(workoutId: number): Promise<WorkoutInfo> {
    const workout = await this.workouts.find(workoutId)
    if (!workout) throw new Error(`Workout is not in the database. WorkoutID ${workoutId}`)
    const { name, ftpMultiplier, type } = workout
    return {
      workoutId,
      name: name ?? '',
      ftpMultiplier: ftpMultiplier ?? 0,
      isRampTest: isRampTest(workoutId),
      isTest: type === WorkoutType.Test,
    }
  }

  async #readWorkout(workoutId: number) {
    return readWorkoutText(splitWorkoutText(await this.workouts.readData(workoutId)))
  }
}
