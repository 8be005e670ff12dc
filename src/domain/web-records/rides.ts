import { Duration } from 'luxon'
import type { WorkoutRecordRow } from '../../db/tables/rides'
import { ActivityType } from '../../enums/activity'
import { spreadPausedTicks } from '../rides/file/paused-ticks'
import { distanceFromSpeeds, type RideData } from '../rides/file/ride-file'
import type { IntervalSummary } from '../rides/file/ride-lines'
import { ridePackage } from '../rides/file/ride-package'
import { isWholeWorkoutInterval } from '../workouts/workout-text'
import { duration, moment, orElse, readRecord, same, unread, type WebFields, writeRecord } from './fields'
import { capitals, outsideInfoOf, sensorsOf } from './ride-data'

const sent = { write: same.write }

/** How the web service sends and receives a ride. It takes the recorded seconds as "Package" and returns them as "Data". */
export const rideFields: WebFields = {
  Id: same,
  AppVersion: same,
  AveragePower: same,
  /** The web service sends ActiveDuration as a number of seconds, but expects it as text. */
  ActiveDuration: { read: (seconds) => (seconds === null ? null : Duration.fromMillis(seconds * 1000)), write: duration.write },
  ActivityType: orElse(ActivityType.Cycling),
  ClientSupportLevel: same,
  Data: unread,
  DateTime: moment,
  Distance: same,
  Duration: duration,
  ExcludeFromAiFtp: orElse(false),
  ExcludeFromPRs: same,
  ExcludeFromProgressionHistory: orElse(false),
  Failed: unread,
  FailReason: unread,
  Ftp: same,
  GroupWorkoutSessionId: same,
  Intervals: unread,
  IsManualMatch: orElse(false),
  Kj: same,
  MemberId: same,
  Motivation: sent,
  NormalizedPower: same,
  Notes: same,
  OriginalFtp: same,
  Os: same,
  OutsideInfo: unread,
  Package: unread,
  PlannedActivityIdToAssociate: sent,
  PostRideFtp: same,
  PowerSource: same,
  RecommendationReason: sent,
  RecommendedFtp: same,
  StressEstimateType: same,
  StressEstimateValue: same,
  Tss: same,
  Updated: moment,
  UseInTssScore: orElse(true),
  WorkoutId: same,
}

/** Columns that are set for every ride that arrives from the web service. */
export const receivedRide = { isDeleted: false, isStable: true, isSynchronized: true, imagesLastGenerated: null }

export const rideFromRecord = (record: Readonly<Record<string, any>>): Partial<WorkoutRecordRow> => ({
  ...readRecord<WorkoutRecordRow>(rideFields, record),
  ...outsideInfoOf(record, capitals),
  ...sensorsOf(record, capitals),
})

/** Converts a ride for the upload to the web service. Its averages and totals are taken from the ride's file if they are there. */
export function rideToRecord(ride: WorkoutRecordRow, data: RideData) {
  const whole = data.intervalData.find(isWholeWorkoutInterval)
  // The score in the file belongs to the FTP at the time of the ride.
  const isScoreCorrected = ride.ftp !== ride.originalFtp || ride.stressEstimateValue !== null
  return {
    ...writeRecord(rideFields, ride),
    ...(whole && {
      AveragePower: whole.averagePower,
      Kj: whole.kilojoules,
      NormalizedPower: whole.normalizedPower,
      Tss: isScoreCorrected ? ride.tss : whole.trainingStressScore,
    }),
    Distance: distanceFromSpeeds(data.workoutData),
    Intervals: intervalsOf(data),
    Package: ridePackage(ride.originalFtp, data.sparseCourseData, data.extendIntervals, spreadPausedTicks(data.workoutData)),
    Data: null,
    OutsideInfo: null,
    Failed: false,
    FailReason: null,
  }
}

/** Intervals of the workout for which the ride's file has averages. */
function intervalsOf({ courseIntervalData, intervalData, workoutData }: RideData) {
  const key = ({ start, end, name }: { start: number; end: number; name: string }) => JSON.stringify([start, end, name])
  const figures = new Map(intervalData.map((interval) => [key(interval), interval]))
  const last = workoutData.reduce((latest, { ticks }) => Math.max(latest, ticks), 0)
  return courseIntervalData
    .filter((interval) => !interval.isFake)
    .map((interval) => figures.get(key(interval)))
    .filter((interval) => interval !== undefined)
    .map((interval) => intervalToRecord(interval, last))
}

/** Converts an interval of a ride for the upload. If the rider didn't finish it, its duration ends with the ride. */
const intervalToRecord = (interval: IntervalSummary, last: number) => ({
  AverageCadence: interval.averageCadence,
  AverageHeartRate: interval.averageHeartRate,
  AverageTargetPower: interval.averageTargetPower,
  AveragePower: interval.averagePower,
  Description: interval.name,
  Duration: duration.write!(Duration.fromMillis(1000 * Math.max(0, Math.min(interval.end, last) - interval.start))),
  EndTick: interval.end,
  Kj: Math.round(interval.kilojoules),
  NormalizedPower: interval.normalizedPower,
  StartTick: interval.start,
  Tss: interval.trainingStressScore,
  TypeId: isWholeWorkoutInterval(interval) ? 0 : 1,
})
