import { DateTime, Duration } from 'luxon'
import { describeError } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { type WorkoutRecordRow, workoutRecord } from '../db/tables/rides'
import { distanceFromSpeeds, type RideData } from '../domain/rides/file/ride-file'
import type { RideImages } from '../domain/rides/pictures/images'
import { isWholeWorkoutInterval } from '../domain/workouts/workout-text'
import { ActivityType, StressEstimateType } from '../enums/activity'
import { ClientSupportLevel } from '../enums/services'

type Given = 'id' | 'memberId' | 'workoutId' | 'ftp' | 'originalFtp' | 'dateTime' | 'updated' | 'os'

const empty = Object.fromEntries(Object.keys(workoutRecord.columns).map((column) => [column, null])) as unknown as WorkoutRecordRow

/** Creates the database row of a new ride. `isStable` is false until the ride has ended. */
export const newRideRecord = (ride: Pick<WorkoutRecordRow, Given> & Partial<WorkoutRecordRow>): WorkoutRecordRow => ({
  ...empty,
  isStable: false,
  isSynchronized: false,
  isDeleted: false,
  isOutside: false,
  isManualMatch: false,
  hasPowerData: false,
  hasPathCoordinates: false,
  excludeFromAiFtp: false,
  excludeFromProgressionHistory: false,
  excludeFromPRs: false,
  activityType: ActivityType.Cycling,
  clientSupportLevel: ClientSupportLevel.Default,
  duration: Duration.fromMillis(0),
  stressEstimateType: StressEstimateType.Tss,
  useInTssScore: true,
  ...ride,
})

/** Columns of a ride's database row that are computed from its file. */
export function rideSummary({ intervalData, workoutData }: RideData) {
  const whole = intervalData.find(isWholeWorkoutInterval)
  if (!whole) throw new Error('Workout interval is missing')
  const withTarget = workoutData.filter(({ targetPower }) => targetPower !== null).length
  const seconds = (count: number) => Duration.fromObject({ seconds: count })
  return {
    duration: seconds(workoutData.at(-1)?.ticks ?? 0),
    activeDuration: seconds(Math.max(0, withTarget - 1)),
    averagePower: whole.averagePower,
    kj: whole.kilojoules,
    normalizedPower: whole.normalizedPower,
    tss: whole.trainingStressScore,
    distance: distanceFromSpeeds(workoutData),
    hasPowerData: workoutData.some(({ power }) => power !== null),
  } satisfies Partial<WorkoutRecordRow>
}

/**
 * Draws the small pictures of a ride and returns the current time, for the database column `imagesLastGenerated`. Returns null if drawing
 * fails, as the ride doesn't need pictures.
 */
export async function drawChart(
  images: Pick<RideImages, 'generateChartImages'>,
  ride: Pick<WorkoutRecordRow, 'id' | 'ftp' | 'activeDuration'>,
  data: RideData,
  log: Pick<TaggedLogger, 'logWithIndexing'>,
): Promise<DateTime | null> {
  try {
    await images.generateChartImages(ride, data)
    return DateTime.utc()
  } catch (error) {
    log.logWithIndexing(`The chart of ride ${ride.id} can't be drawn. ${describeError(error)}`)
    return null
  }
}
