import { modelOf } from '../db/model'
import { fitnessThreshold } from '../db/tables/member'
import { percentChange } from './helpers/numbers'

/** Where a member's FTP value comes from, such as a test. The numbers are those of the web service. */
export enum FtpChangeSource {
  NotTracked = 0,
  LegacyApi = 1,
  AcceptedAiDetection = 2,
  AcceptedRampTestResult = 3,
  ManualProfile = 4,
  SystemOnboarding = 5,
  ManualOnboarding = 6,
  Accepted8MinTestResult = 7,
  Accepted20MinTestResult = 8,
  OnboardingFtpDetection = 9,
  DevOpsMemberReset = 10,
  SpecialtyIncrease = 11,
  FailedWorkoutDecrease = 12,
  AcceptedAutoAiDetection = 13,
  AcceptedEarlyAiDetection = 14,
  AutoApplyAiFtpDetection = 15,
  ZwiftRampTestResult = 16,
  AiFtpV2Adjustment = 17,
  PedalpickAiFtp = 18,
  AcceptedAiFtpV2Detected = 19,
  AutoApplyAiFtpV2Detection = 20,
  AiFtp1Prediction = 21,
  AiFtp3Prediction = 22,
  AiFtp3HardFail = 23,
}

/** Ids of the workouts that test the rider's FTP. */
export enum FtpTestWorkouts {
  RampTest = 385142,
  EightMinuteTest = 1271,
  TwentyMinuteTest = 1270,
}

const acceptedSources: Readonly<Record<FtpTestWorkouts, FtpChangeSource>> = {
  [FtpTestWorkouts.RampTest]: FtpChangeSource.AcceptedRampTestResult,
  [FtpTestWorkouts.EightMinuteTest]: FtpChangeSource.Accepted8MinTestResult,
  [FtpTestWorkouts.TwentyMinuteTest]: FtpChangeSource.Accepted20MinTestResult,
}

type WorkoutId = number | null | undefined

export const isRampTest = (workoutId: WorkoutId): boolean => workoutId === FtpTestWorkouts.RampTest

export const isFtpTestWorkout = (workoutId: WorkoutId): workoutId is FtpTestWorkouts => workoutId != null && workoutId in acceptedSources

export const acceptedFtpSourceForTestWorkout = (workoutId: WorkoutId): FtpChangeSource | null =>
  isFtpTestWorkout(workoutId) ? acceptedSources[workoutId] : null

/** True for the introductory workouts of new members, after which no survey is shown. */
export const isSurveyExcludedWorkout = (workoutId: WorkoutId): boolean => workoutId != null && [438548, 438549, 1887].includes(workoutId)

export class FitnessThreshold extends modelOf(fitnessThreshold) {
  /** Change of the member's FTP from the previous value in percent. Null for the first value, and while the list isn't loaded. */
  get percentChange(): number | null {
    const thresholds = this.dbSet?.entitiesSortedByUpdated ?? []
    const before = thresholds[thresholds.findIndex(({ id }) => id === this.id) - 1]
    return before ? percentChange(before.value, this.value) : null
  }
}
