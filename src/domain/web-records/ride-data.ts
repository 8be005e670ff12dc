// Converts the recorded seconds of rides and runs. The web service spells field names with a capital ("WorkoutDataPoints") or without, so
// each function gets `named`, which converts a name into the spelling of the record.
import { DateTime } from 'luxon'
import { fillIntervalGaps } from '../rides/course'
import { collapsePausedTicks } from '../rides/file/paused-ticks'
import type { RideData } from '../rides/file/ride-file'
import { type IntervalSummary, type RideSecond, TickStatus } from '../rides/file/ride-lines'
import { dateOf } from './fields'

type WebRecord = Readonly<Record<string, any>>
export type Naming = (name: string) => string

export const capitals: Naming = (name) => name

/**
 * Value of `imagesLastGenerated` for a ride whose recorded seconds have just arrived. It's so old that the ride's pictures are drawn again.
 */
export const imagesOutdated = DateTime.utc(1900, 1, 1)

/** Converts a ride from the web service into the content of its file. Undefined if the service only sent a summary. */
export function rideDataOf(record: WebRecord, named: Naming): RideData | undefined {
  const [data, intervals, ftp] = ['Data', 'Intervals', 'OriginalFtp'].map((name) => record[named(name)])
  if (!data || !intervals || !ftp) return undefined
  const list = (name: string): WebRecord[] => data[named(name)] ?? []
  const course = list('WorkoutFilePoints').map((point) => ({
    seconds: point[named('T')],
    ftpPercent: Math.round((100 * point[named('V')]) / ftp),
  }))
  const intervalData: IntervalSummary[] = intervals.map((interval: WebRecord) => summaryOf(interval, named))
  return {
    sparseCourseData: course,
    intervalData,
    courseIntervalData: fillIntervalGaps(
      intervalData.map(({ start, end, name, isTest }) => ({ start, end, name, isTest })),
      course,
    ),
    extendIntervals: list('ExtendIntervals').map((extension) => ({
      start: extension[named('Start')],
      duration: extension[named('Duration')],
      applied: true,
      undo: false,
    })),
    workoutData: collapsePausedTicks(secondsOf(list('WorkoutDataPoints'), named)),
  }
}

export function secondsOf(points: readonly WebRecord[], named: Naming): RideSecond[] {
  const keys = { T: '', C: '', H: '', W: '', S: '', A: '', D: '', Lat: '', Lng: '', Alt: '', Status: '', Time: '', Rr: '' }
  for (const name of Object.keys(keys) as (keyof typeof keys)[]) keys[name] = named(name)
  return points.map((point) => ({
    ticks: point[keys.T],
    cadence: point[keys.C] ?? null,
    heartRate: point[keys.H] ?? null,
    power: point[keys.W] ?? null,
    speed: point[keys.S] ?? null,
    targetPower: point[keys.A] ?? null,
    distance: point[keys.D] ?? 0,
    startTargetPower: 0,
    latitude: point[keys.Lat] ?? null,
    longitude: point[keys.Lng] ?? null,
    altitude: point[keys.Alt] ?? null,
    status: point[keys.Status] ?? TickStatus.None,
    time: dateOf(point[keys.Time]),
    rrIntervals: point[keys.Rr]?.length ? point[keys.Rr] : null,
  }))
}

/** Database columns that tell which sensors a ride has readings of. Empty if the web service sent no recorded seconds. */
export function sensorsOf(record: WebRecord, named: Naming): { hasPathCoordinates?: boolean; hasPowerData?: boolean } {
  const data = record[named('Data')]
  if (data === undefined) return {}
  const points: WebRecord[] = data?.[named('WorkoutDataPoints')] ?? []
  const [latitude, longitude, altitude, power] = ['Lat', 'Lng', 'Alt', 'W'].map(named) as [string, string, string, string]
  return {
    hasPathCoordinates: !!record[named('OutsideInfo')] && points.some((point) => point[latitude] && point[longitude] && point[altitude]),
    hasPowerData: points.some((point) => (point[power] ?? null) !== null),
  }
}

/** Database columns for a ride that was done outside, such as its elevation gain. Empty if the web service doesn't say whether it was. */
export function outsideInfoOf(record: WebRecord, named: Naming) {
  const info = record[named('OutsideInfo')]
  if (info === undefined) return {}
  const detail = (name: string) => info?.[named(name)] ?? null
  return {
    isOutside: !!info,
    outsideElevationGain: detail('ElevationGain'),
    outsideSpeedAvg: detail('AverageSpeed'),
    outsideSpeedMax: detail('MaxSpeed'),
    outsideWorkoutName: detail('WorkoutName'),
    outsideSource: detail('Source'),
  }
}

function summaryOf(interval: WebRecord, named: Naming): IntervalSummary {
  const figure = (name: string): number => interval[named(name)] ?? 0
  return {
    start: figure('StartTick'),
    end: figure('EndTick'),
    name: interval[named('Description')] ?? '',
    isTest: false,
    kilojoules: figure('Kj'),
    averageCadence: figure('AverageCadence'),
    averageHeartRate: figure('AverageHeartRate'),
    averagePower: figure('AveragePower'),
    averageTargetPower: figure('AverageTargetPower'),
    normalizedPower: figure('NormalizedPower'),
    trainingStressScore: figure('Tss'),
    intensityFactor: 0,
    distance: 0,
  }
}
