import { describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { roundToDigits } from '../../helpers/numbers'
import type { CoursePoint, WorkoutInterval } from '../../workouts/workout-text'
import { type RidePoint, RideStatistics } from '../ride-statistics'
import type { RideStorage } from '../ride-storage'
import { type ActivityDataService, parseRideData, type RideData } from './ride-file'
import { type IntervalSummary, type RideSecond, TickStatus } from './ride-lines'

/** The workout as it was ridden, when the ride's file is written anew. */
export interface RiddenCourse {
  readonly workoutId: number
  /** Intervals, including the fillers between them. */
  readonly intervals: readonly WorkoutInterval[]
  /** Points of the workout's power curve, at the intensity that the rider chose. */
  readonly sparsePoints: readonly CoursePoint[]
  /** Intensity that the rider chose, in percent of the workout's own target powers. */
  readonly intensity: number
}

/** Replaces the file of a ride, which grows by a line each second, by a shorter one that also has the averages of each interval. */
export class RideFileRewriter {
  constructor(
    private readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>,
    private readonly rides: ActivityDataService,
    private readonly storage: Pick<RideStorage, 'save'>,
  ) {}

  /** Rewrites the ride's file and returns its new content. If that fails, the file is unchanged. */
  async rewriteRideFile(rideGuid: string, course: RiddenCourse, usingFtp: number): Promise<RideData> {
    const log = this.loggers.makeTaggedLogger('rewriteRideFile')
    log.logWithoutIndexing(`Rewriting ride file ${this.rides.toDataFilePath(rideGuid)}`)
    const rewritten = await this.summarize(rideGuid, course, usingFtp)
    try {
      await this.storage.save({ id: rideGuid }, rewritten)
    } catch (error) {
      log.logWithIndexing(`Error rewriting ride file. Error ${describeErrorMessage(error)}`)
      throw error
    }
    return rewritten
  }

  /**
   * Returns the new content of the ride's file without writing it, for callers that let `RideStorage` write it together with the ride's
   * database row.
   */
  async summarize(rideGuid: string, course: RiddenCourse, usingFtp: number): Promise<RideData> {
    const text = await this.rides.readRawData(rideGuid)
    if (!text) throw new Error(`${this.rides.toDataFilePath(rideGuid)} holds no ride: it's missing or empty`)
    const ride = parseRideData(text)
    return {
      sparseCourseData: atFullIntensity(course),
      courseIntervalData: [...course.intervals],
      extendIntervals: ride.extendIntervals,
      workoutData: ride.workoutData,
      intervalData: this.#summaries(rideGuid, ride, course, usingFtp),
    }
  }

  #summaries(rideGuid: string, ride: RideData, { intervals, workoutId }: RiddenCourse, usingFtp: number): IntervalSummary[] {
    const log = this.loggers.makeTaggedLogger('processIntervalsForIndoorRideAsync')
    log.logWithoutIndexing(`Calculating interval summaries. ${JSON.stringify({ rideGuid, usingFtp, workoutId })}`)
    const real = intervals.filter((interval) => !interval.isFake)
    if (real.length === 0) {
      throw new Error(`Course has no real intervals; cannot summarize ride ${rideGuid} (workoutId ${workoutId}).`)
    }
    const statistics = new RideStatistics({ ftp: usingFtp }, pointsOf(ride))
    return real.map(({ start, end, name, isTest }) => {
      const figures = statistics.buildSummaryStats(start, end)
      return {
        start,
        end,
        name,
        isTest,
        kilojoules: figures.kJ,
        averageCadence: figures.averageCadence,
        averageHeartRate: figures.averageHeartRate,
        averagePower: figures.averagePower,
        averageTargetPower: figures.averageWorkoutPower,
        normalizedPower: figures.normalizedPower,
        trainingStressScore: figures.tss,
        intensityFactor: figures.iF,
        distance: 0,
      }
    })
  }
}

/** Points of the workout's power curve at an intensity of 100 %, as a ride's file contains them. */
export const atFullIntensity = ({ sparsePoints, intensity }: Pick<RiddenCourse, 'sparsePoints' | 'intensity'>): CoursePoint[] =>
  sparsePoints.map(({ seconds, ftpPercent }) => ({ seconds, ftpPercent: roundToDigits((100 * ftpPercent) / intensity, 8) }))

const nothing: RidePoint = { cadence: null, heartRate: null, power: null, targetPower: null, speed: null }

/**
 * One entry of readings for each second of the workout, or of the ride if that is longer. Those of seconds that weren't ridden are null.
 */
function pointsOf({ sparseCourseData, workoutData }: RideData): RidePoint[] {
  const ridden = workoutData.filter((second) => second.status !== TickStatus.Paused)
  const last = Math.max(0, sparseCourseData.at(-1)?.seconds ?? 0, ridden.at(-1)?.ticks ?? 0)
  const points = Array.from<RidePoint | RideSecond>({ length: last + 1 }).fill(nothing)
  for (const second of ridden) points[second.ticks] = second
  return points
}
