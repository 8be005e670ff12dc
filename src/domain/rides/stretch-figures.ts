import { firstWhere } from '../../core/first-where'
import { ActivityType } from '../../enums/activity'
import type { ActivityFileModel } from '../activities/file-model'
import { clamp, safeDivide } from '../helpers/numbers'
import { type RideSecond, TickStatus } from './file/ride-lines'

type Second = Pick<RideSecond, 'ticks' | 'power' | 'cadence' | 'heartRate' | 'speed' | 'distance' | 'altitude' | 'status'>

/** Averages and totals of a part of an activity, such as a lap. They are null if nothing was measured. */
export interface StretchFigures {
  averagePower: number | null
  maxPower: number | null
  averageHeartRate: number | null
  maxHeartRate: number | null
  averageCadence: number | null
  maxCadence: number | null
  /**
   * All speeds are in the unit of the recorded seconds: m/s for outside rides and runs, km/h for rides that were recorded by this
   * application.
   */
  averageSpeed: number | null
  maxSpeed: number | null
  minSpeed: number | null
  /** Distance, elevation gain and elevations are in metres. */
  distance: number
  elevationGain: number
  minElevation: number | null
  maxElevation: number | null
  /** Average slope in percent. */
  averageGrade: number | null
  /** Seconds without pauses and stops. */
  activeDuration: number
  totalDuration: number
}

/** For parts of at least this many seconds, the speed is computed from the distance. Shorter ones have too few readings of it. */
const shortest = 59

/**
 * Averages and totals from second `start` to `end` of an activity, by default of all seconds. They must be sorted; some may be missing.
 * Seconds outside of that part aren't read, so that many intervals take no longer than the whole activity.
 */
export function stretchFigures(
  seconds: readonly Second[],
  type: ActivityType = ActivityType.Cycling,
  [start, end]: readonly [start: number, end: number] = [0, Number.POSITIVE_INFINITY],
): StretchFigures {
  const indexOf = (tick: number) => firstWhere(seconds.length, (index) => seconds[index]!.ticks >= tick)
  const first = indexOf(start)
  const next = indexOf(end)
  // The second at `end` belongs to the next part of the activity, but is needed to compute the distance of this one.
  const hasEnd = next > first && next < seconds.length && seconds[next]!.ticks === end
  const span = seconds.slice(first, next + Number(hasEnd))
  const own = hasEnd ? span.slice(0, -1) : span

  const power = new Readings()
  const heartRate = new Readings()
  const cadence = new Readings()
  const speed = new Readings()
  const distance = new Readings()
  const altitude = new Readings()
  for (const second of own) {
    // The average heart rate includes pauses. 0 means that the sensor had no reading.
    heartRate.take(second.heartRate || null)
    if (second.status === TickStatus.Paused) continue
    power.take(second.power)
    cadence.take(isOnFoot(type) ? second.cadence : second.cadence || null)
    speed.take(second.speed)
  }
  for (const second of span) {
    if (second.status !== TickStatus.Injected) distance.take(second.distance)
    // An altitude of 0 stands for a missing reading.
    altitude.take(second.altitude || null)
  }
  const way = distance.count ? distance.max - distance.first : 0
  const totalDuration = span.length ? span.at(-1)!.ticks - span[0]!.ticks : 0
  const activeDuration = activeSeconds(span, type)
  const isMeasured = way > 0 && activeDuration > 0 && totalDuration >= shortest
  return {
    averagePower: power.average,
    maxPower: power.highest,
    averageHeartRate: heartRate.average,
    maxHeartRate: heartRate.highest,
    averageCadence: cadence.average,
    maxCadence: cadence.highest,
    averageSpeed: isMeasured ? way / activeDuration : speed.count ? speed.sum / speed.count : null,
    maxSpeed: speed.count ? speed.max : null,
    minSpeed: Number.isFinite(speed.minAboveZero) ? speed.minAboveZero : null,
    distance: way,
    elevationGain: elevationGain(span, altitude),
    minElevation: altitude.count ? altitude.min : null,
    maxElevation: altitude.count ? altitude.max : null,
    averageGrade: way > 0 && altitude.count > 1 ? Math.round(((altitude.last - altitude.first) / way) * 10_000) / 100 : null,
    activeDuration,
    totalDuration,
  }
}

/** Averages and totals of a lap that was marked on the cycling computer or watch. */
export interface LapFigures extends StretchFigures {
  id: number
  title: string
  startTick: number
  endTick: number
}

/** Averages and totals of each lap of an activity. Values that the device reports take precedence over computed ones. */
export function lapFigures({ intervalSummaries, workoutData, dataPoints, activityType }: LapSource): LapFigures[] {
  // Laps refer to the seconds as the device numbered them, where some may be missing. `workoutData` is numbered without gaps, for charts.
  const seconds = dataPoints ? workoutData.map((second, at) => ({ ...second, ticks: dataPoints[at]!.tick })) : workoutData
  return intervalSummaries.map((lap) => {
    const { id, title, startTick, endTick } = lap
    const figures = stretchFigures(seconds, activityType, [startTick, endTick])
    const activeDuration = lap.movingTime || lap.elapsedTime || figures.activeDuration
    const distance = lap.distance || figures.distance
    return {
      ...figures,
      id,
      title,
      startTick,
      endTick,
      activeDuration,
      distance,
      averageSpeed: lap.avgSpeed || (distance ? safeDivide(distance, activeDuration) : figures.averageSpeed),
      maxSpeed: lap.maxSpeed || figures.maxSpeed,
      averageHeartRate: lap.avgHeartRate || figures.averageHeartRate,
      maxHeartRate: lap.maxHeartRate || figures.maxHeartRate,
      averageCadence: lap.avgCadence || figures.averageCadence,
      maxCadence: lap.maxCadence || figures.maxCadence,
    }
  })
}

type LapSource = Pick<ActivityFileModel, 'intervalSummaries' | 'activityType'> & {
  workoutData: readonly Second[]
  dataPoints?: readonly { tick: number }[]
}

/** Collects the readings of one sensor and ignores missing ones. */
class Readings {
  count = 0
  sum = 0
  min = Number.POSITIVE_INFINITY
  minAboveZero = Number.POSITIVE_INFINITY
  max = Number.NEGATIVE_INFINITY
  first = 0
  last = 0

  take(value: number | null) {
    if (value === null || !Number.isFinite(value)) return
    if (this.count++ === 0) this.first = value
    this.last = value
    this.sum += value
    this.min = Math.min(this.min, value)
    this.max = Math.max(this.max, value)
    if (value > 0) this.minAboveZero = Math.min(this.minAboveZero, value)
  }

  get average(): number | null {
    return this.count ? Math.round(this.sum / this.count) : null
  }

  get highest(): number | null {
    return this.count ? Math.round(this.max) : null
  }
}

const isOnFoot = (type: ActivityType) =>
  [ActivityType.Running, ActivityType.Walking, ActivityType.Hiking, ActivityType.Transition].includes(type)

/**
 * Number of seconds in which the member was moving. If there are none, sensors are probably missing, and all seconds except pauses count.
 */
function activeSeconds(span: readonly Second[], type: ActivityType): number {
  // Seconds with the status `Injected` only fill a gap in the recording. The time between their neighbours is counted anyway.
  const known = span.filter(({ status }) => status !== TickStatus.Injected)
  // Without readings of strokes or steps, only the speed tells whether the member was moving.
  const needsCadence = type >= ActivityType.Swimming && known.some(({ cadence }) => cadence)
  const isActive = ({ status, speed, cadence, power }: Second) => {
    if (status === TickStatus.Paused) return false
    if (type >= ActivityType.Swimming) return !!speed && speed > 0 && (!needsCadence || !!cadence)
    return Math.abs(speed ?? 0) > 0.1 || (cadence ?? 0) > 0 || (power ?? 0) > 0
  }
  let active = 0
  let notPaused = 0
  for (const [index, second] of known.entries()) {
    const following = known[index + 1]
    if (!following) break
    if (second.status !== TickStatus.Paused) notPaused++
    if (isActive(second)) active += isActive(following) ? following.ticks - second.ticks : 1
  }
  return active || notPaused
}

/**
 * Sum of all climbs in metres. Small changes of altitude are taken for errors of the sensor: up to 0.5 m in flat country, up to 1.5 m in
 * hilly country.
 */
function elevationGain(span: readonly Second[], { count, min, max }: Readings): number {
  if (!count) return 0
  const threshold = 0.5 + (clamp(max - min, 5, 50) - 5) / 45
  let gain = 0
  let reference: number | undefined
  for (const { altitude } of span) {
    if (!altitude) continue
    const step = altitude - (reference ??= altitude)
    if (Math.abs(step) < threshold) continue
    reference = altitude
    gain += Math.max(0, step)
  }
  return gain
}
