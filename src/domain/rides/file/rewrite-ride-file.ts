import { describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { roundToDigits } from '../../helpers/numbers'
import type { CoursePoint, WorkoutInterval } from '../../workouts/workout-text'
import { type RidePoint, RideStatistics } from '../ride-statistics'
import type { RideStorage } from '../ride-storage'
import { type ActivityDataService, parseRideData, type RideData } from './ride-file'
import { type IntervalSummary, type RideSecond, TickStatus } from './ride-lines'

/** The course of a ride as it stands when the file is rewritten. */
export interface RiddenCourse {
  readonly workoutId: number
  /** With the fillers between them. */
  readonly intervals: readonly WorkoutInterval[]
  /** At the intensity that is ridden. */
  readonly sparsePoints: readonly CoursePoint[]
  /** In percent. */
  readonly intensity: number
}

/** Turns the file of a ride, which only grows while it's ridden, into a short one with the figures of its intervals. */
export class RideFileRewriter {
  constructor(
    private readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>,
    private readonly rides: ActivityDataService,
    private readonly storage: Pick<RideStorage, 'save'>,
  ) {}

  /** Answers what it wrote. When it fails, the file is as it was. */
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

  /** What the file is to hold, for those who let `RideStorage` write it together with the figures in the ride's row. */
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

/** As files have the course, whatever the rider has chosen. */
export const atFullIntensity = ({ sparsePoints, intensity }: Pick<RiddenCourse, 'sparsePoints' | 'intensity'>): CoursePoint[] =>
  sparsePoints.map(({ seconds, ftpPercent }) => ({ seconds, ftpPercent: roundToDigits((100 * ftpPercent) / intensity, 8) }))

const nothing: RidePoint = { cadence: null, heartRate: null, power: null, targetPower: null, speed: null }

/** One for each second of the course, and of the ride, should that be longer. */
function pointsOf({ sparseCourseData, workoutData }: RideData): RidePoint[] {
  const ridden = workoutData.filter((second) => second.status !== TickStatus.Paused)
  const last = Math.max(0, sparseCourseData.at(-1)?.seconds ?? 0, ridden.at(-1)?.ticks ?? 0)
  const points = Array.from<RidePoint | RideSecond>({ length: last + 1 }).fill(nothing)
  for (const second of ridden) points[second.ticks] = second
  return points
}
