import type { ActivityKey, ActivityMetricType, ActivityType, StressEstimateType } from '../../enums/activity'
import type { ClientSupportLevel, ExternalService } from '../../enums/services'
import { boolean, duration, moment, number, type Row, table, text } from '../shapes'
import { levels } from './workouts'

/** The member's activities in all sports. Each ride is in the table WorkoutRecord, too; triggers of the database copy it from there. */
export const activity = table('Activity', {
  id: text.key,
  clientSupportLevel: number.as<ClientSupportLevel>(),
  dateTime: moment,
  duration,
  externalName: text.orNull,
  externalSource: number.as<ExternalService>().orNull,
  imagesLastGenerated: moment.orNull,
  isDeleted: boolean,
  isExternal: boolean,
  isManualMatch: boolean,
  isStable: boolean,
  isSynchronized: boolean,
  memberId: number,
  notes: text.orNull,
  type: number.as<ActivityType>(),
  updated: moment,
  weight: number.orNull,
  stressType: number.as<StressEstimateType>(),
  stressValue: number.orNull,
  useInTssScore: boolean,
})
export type ActivityRow = Row<typeof activity>

/** The columns of activities that only rides have. The id is the activity's id. */
export const cyclingActivity = table('CyclingActivity', {
  id: text.key,
  activeDuration: duration.orNull,
  appVersion: text.orNull,
  averagePower: number.orNull,
  distance: number.orNull,
  duration,
  excludeFromPRs: boolean,
  ftp: number,
  groupWorkoutSessionId: text.orNull,
  hasPathCoordinates: boolean,
  hasPowerData: boolean,
  imagesLastGenerated: moment.orNull,
  isOutside: boolean,
  kj: number.orNull,
  normalizedPower: number.orNull,
  originalFtp: number,
  os: text.orNull,
  outsideElevationGain: number.orNull,
  outsideSource: number.as<ExternalService>().orNull,
  outsideSpeedAvg: number.orNull,
  outsideSpeedMax: number.orNull,
  outsideWorkoutName: text.orNull,
  postRideFtp: number.orNull,
  powerSource: text.orNull,
  recommendedFtp: number.orNull,
  stressEstimateType: number.as<StressEstimateType>(),
  stressEstimateValue: number.orNull,
  tss: number.orNull,
  useInTssScore: boolean,
  excludeFromAiFtp: boolean,
  excludeFromProgressionHistory: boolean,
  workoutId: number.orNull,
})
export type CyclingActivityRow = Row<typeof cyclingActivity>

/** The columns of activities that only runs have. The id is the activity's id. */
export const runningActivity = table('RunningActivity', {
  id: text.key,
  activeDuration: duration.orNull,
  averagePower: number.orNull,
  averageSpeed: number.orNull,
  distance: number.orNull,
  duration,
  effectivePowerTicks: number.orNull,
  elevationGain: number.orNull,
  excludeFromRankings: boolean.orNull,
  excludeFromPersonalRecords: boolean,
  kj: number.orNull,
  maximumPower: number.orNull.in('maxPower'),
  maximumSpeed: number.orNull.in('maxSpeed'),
  normalizedPower: number.orNull,
  powerSource: text.orNull,
  startLocation: text.orNull,
  stressEstimateType: number.as<StressEstimateType>(),
  stressEstimateValue: number.orNull,
  useInTssScore: boolean,
})
export type RunningActivityRow = Row<typeof runningActivity>

export const activityLevel = table('ActivityLevel', {
  id: text.key,
  activityId: text,
  ...levels,
})
export type ActivityLevelRow = Row<typeof activityLevel>

export const activityValue = table('ActivityValue', {
  id: number.key,
  activityId: text,
  key: number.as<ActivityKey>(),
  value: text,
  updated: moment,
})
export type ActivityValueRow = Row<typeof activityValue>

export const activityMetric = table('ActivityMetric', {
  id: number.key,
  activityId: text,
  type: number.as<ActivityMetricType>(),
  value: number,
  parameters: text.orNull,
  updated: moment,
})
export type ActivityMetricRow = Row<typeof activityMetric>
