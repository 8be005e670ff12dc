import type { ActivityType, StressEstimateType } from '../../enums/activity'
import type { RecommendationReason } from '../../enums/planning'
import type { WorkoutRecordMlClassificationType } from '../../enums/progression'
import type { ClientSupportLevel, ExternalService } from '../../enums/services'
import { boolean, duration, moment, number, type Row, table, text } from '../shapes'

export const workoutRecord = table('WorkoutRecord', {
  id: text.key,
  activityType: number.as<ActivityType>(),
  appVersion: text.orNull,
  averagePower: number.orNull,
  clientSupportLevel: number.as<ClientSupportLevel>(),
  dateTime: moment,
  distance: number.orNull,
  duration,
  excludeFromPRs: boolean,
  ftp: number,
  groupWorkoutSessionId: text.orNull,
  hasPathCoordinates: boolean,
  hasPowerData: boolean,
  isDeleted: boolean,
  isOutside: boolean,
  isManualMatch: boolean,
  isSynchronized: boolean,
  /** False while the ride is being recorded. */
  isStable: boolean,
  kj: number.orNull,
  memberId: number,
  motivation: number.orNull,
  normalizedPower: number.orNull,
  notes: text.orNull,
  originalFtp: number,
  os: text,
  activeDuration: duration.orNull,
  outsideElevationGain: number.orNull,
  outsideSpeedAvg: number.orNull,
  outsideSpeedMax: number.orNull,
  outsideWorkoutName: text.orNull,
  outsideSource: number.as<ExternalService>().orNull,
  powerSource: text.orNull,
  stressEstimateType: number.as<StressEstimateType>(),
  stressEstimateValue: number.orNull,
  tss: number.orNull,
  updated: moment,
  useInTssScore: boolean,
  excludeFromAiFtp: boolean,
  excludeFromProgressionHistory: boolean,
  workoutId: number.orNull,
  imagesLastGenerated: moment.orNull,
  recommendedFtp: number.orNull,
  postRideFtp: number.orNull,
  plannedActivityIdToAssociate: text.orNull,
  recommendationReason: number.as<RecommendationReason>().orNull,
})
export type WorkoutRecordRow = Row<typeof workoutRecord>

export const classification = table('Classification', {
  id: text.key,
  isCutShort: boolean,
  isSynchronized: boolean,
  memberId: number,
  modelName: text,
  modelVersion: number,
  type: number.as<WorkoutRecordMlClassificationType>(),
  updated: moment,
  workoutRecordId: text,
})
export type ClassificationRow = Row<typeof classification>

/** The rider's answers to the survey after a ride. The id is the ride's id. */
export const surveyResponse = table('SurveyResponse', {
  id: text.key,
  created: moment,
  isSynchronized: boolean,
  memberId: number,
  rpeSurveyElementId: number,
  struggleReasonSurveyElementId: number.orNull,
  text: text.orNull,
  updated: moment,
})
export type SurveyResponseRow = Row<typeof surveyResponse>
