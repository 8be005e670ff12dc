import type { ActivitiesEndpoint } from '../../api/endpoints/activities'
import { type Clock, systemClock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { ActivityType } from '../../enums/activity'
import { emptySecond, type IntervalSummary, type RideSecond, TickStatus } from '../rides/file/ride-lines'
import { dateOf } from '../web-records/fields'

/**
 * Details of a swim, a hike or the like, which the web service has read from its file. The files of rides and runs are on this
 * computer.
 */
export interface ActivityDetails {
  activityType: ActivityType
  decodeType: number | null
  sport: string | null
  subSport: string | null
  /** `duration` and `activeDuration` are in seconds. */
  duration: number
  activeDuration: number
  distance: number | null
  /** Readings, one for each second. */
  dataPoints: ActivityDataPoint[]
  intervals: unknown[]
  intervalSummaries: ActivityIntervalSummary[]
  /** Length of the pool in which the member swam. `poolLengthUnit` is "Metric", another unit, or null if it's unknown. */
  poolLength?: number | null
  poolLengthUnit?: string | null
}

type Reading = 'cadence' | 'heartRate' | 'speed' | 'distance' | 'latitude' | 'longitude'
type ActivityDataPoint = Pick<RideSecond, Reading> & {
  tick: number
  watts: number | null
  elevationInMeters: number | null
  status: TickStatus | null
  time: string | null
}

/** Sensor readings of an interval of the activity. Those that weren't measured are 0 or missing. */
type Measured = 'avgCadence' | 'maxCadence' | 'avgHeartRate' | 'maxHeartRate' | 'avgSpeed' | 'maxSpeed' | 'movingTime' | 'elapsedTime'
type ActivityIntervalSummary = Partial<Record<Measured, number | null>> & {
  id: number
  title: string
  startTick: number
  endTick: number
  distance: number
}

/** The details of an activity, with its seconds and intervals also in the format that the charts of rides take. */
export interface ActivityFileModel extends ActivityDetails {
  readonly model: ActivityDetails
  readonly workoutData: RideSecond[]
  readonly intervalData: IntervalSummary[]
}

export type FileModelResult = [error: Error, model: null] | [error: null, model: ActivityFileModel]

/** Milliseconds after its last use until an activity's file is dropped from the cache. */
const timeKept = 120_000

/**
 * Fetches the files of activities from the web service and caches them for two minutes. A screen that shows one for longer keeps it itself.
 */
export class ActivityFileModelService {
  readonly #kept = new Map<string, { model: Promise<ActivityFileModel | null>; stopTimer: () => void }>()

  constructor(
    private readonly endpoint: Pick<ActivitiesEndpoint, 'details'>,
    private readonly log: Pick<TaggedLogger, 'log'>,
    private readonly clock: Clock = systemClock,
  ) {}

  async getModel(activityId: string): Promise<FileModelResult> {
    try {
      const model = await this.#keep(activityId)
      if (model) return [null, model]
    } catch (cause) {
      this.#forget(activityId)
      const error = new Error(`Error retrieving details for activity with guid: ${activityId}`, { cause })
      this.log.log(error)
      return [error, null]
    }
    // The web service may not have read the activity's file yet. So don't cache that there is no result.
    this.#forget(activityId)
    throw new Error('<ActivityFileModelService> fetched model is null')
  }

  #keep(activityId: string): Promise<ActivityFileModel | null> {
    const held = this.#kept.get(activityId)
    held?.stopTimer()
    const model = held?.model ?? this.#fetch(activityId)
    this.#kept.set(activityId, { model, stopTimer: this.clock.after(timeKept, () => this.#forget(activityId)) })
    return model
  }

  #forget(activityId: string) {
    this.#kept.get(activityId)?.stopTimer()
    this.#kept.delete(activityId)
  }

  async #fetch(activityId: string): Promise<ActivityFileModel | null> {
    const details = (await this.endpoint.details(activityId)) as unknown as ActivityDetails | null
    return details ? fileModelOf(details) : null
  }
}

function fileModelOf(model: ActivityDetails): ActivityFileModel {
  // Activities that a member typed in by hand have neither recorded seconds nor intervals.
  const dataPoints = model.dataPoints ?? []
  const intervalSummaries = model.intervalSummaries ?? []
  let workoutData: RideSecond[] | undefined
  let intervalData: IntervalSummary[] | undefined
  return {
    ...model,
    model,
    dataPoints,
    intervalSummaries,
    // The seconds in the format of charts are computed on first use, since there may be thousands and only charts need them.
    get workoutData() {
      return (workoutData ??= dataPoints.map(secondOf))
    },
    get intervalData() {
      return (intervalData ??= intervalSummaries.map(summaryOf))
    },
  }
}

const secondOf = (point: ActivityDataPoint, at: number): RideSecond => ({
  ...emptySecond(at),
  cadence: point.cadence,
  heartRate: point.heartRate,
  power: point.watts,
  speed: point.speed,
  distance: point.distance,
  latitude: point.latitude,
  longitude: point.longitude,
  altitude: point.elevationInMeters,
  status: point.status ?? TickStatus.None,
  time: dateOf(point.time),
})

const summaryOf = ({ startTick, endTick, title, avgCadence, avgHeartRate, distance }: ActivityIntervalSummary): IntervalSummary => ({
  start: startTick,
  end: endTick,
  name: title,
  isTest: false,
  kilojoules: 0,
  averageCadence: avgCadence ?? 0,
  averageHeartRate: avgHeartRate ?? 0,
  averagePower: 0,
  averageTargetPower: 0,
  normalizedPower: 0,
  trainingStressScore: 0,
  intensityFactor: 0,
  distance,
})
