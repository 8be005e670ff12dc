import { percentOf } from '../../helpers/numbers'
import type { CoursePoint } from '../../workouts/workout-text'
import { applyExtendIntervalToCourse, collapseUndoneExtensions, type ExtendInterval } from '../course'
import { removePausedTicks } from './paused-ticks'
import { type RideSecond, TickStatus } from './ride-lines'
import type { RideTickData } from './ride-tick-writer'

/** Converts a ride's power curve and seconds into the web service's format. Time that the rider added must be part of the curve already. */
export function ridePackage(
  ftp: number,
  course: readonly CoursePoint[],
  extensions: readonly Pick<ExtendInterval, 'start' | 'duration'>[],
  seconds: readonly RideSecond[],
) {
  const dataList = seconds.map(dataPointOf)
  return {
    WorkoutFilePoints: course.map((point) => ({ T: point.seconds, V: percentOf(point.ftpPercent, ftp) })),
    ExtendIntervals: extensions.map(({ start, duration }) => ({ Duration: duration, Start: start })),
    DataList: dataList,
    WeightedDataList: dataList,
  }
}

/** The data of a ride without its pauses. The web service needs it to judge how the ride went. */
export function buildJsonPackageModel(ftp: number, { sparseCourseData, extendIntervals, workoutData }: RideTickData) {
  const course = extendIntervals.reduce<readonly CoursePoint[]>(applyExtendIntervalToCourse, sparseCourseData)
  return ridePackage(ftp, course, collapseUndoneExtensions(extendIntervals), removePausedTicks(workoutData).map(rounded))
}

const dataPointOf = ({ status, rrIntervals, ...second }: RideSecond) => ({
  _ticks: second.ticks,
  Cadence: second.cadence,
  Distance: second.distance,
  HRate: second.heartRate,
  Kmh: second.speed,
  Watts: second.power,
  TargetData: second.targetPower,
  Time: second.time,
  ...(status !== TickStatus.None && { Status: status }),
  ...(rrIntervals?.length && { RrIntervals: rrIntervals }),
})

const rounded = (second: RideSecond): RideSecond => ({
  ...second,
  cadence: fixed(second.cadence, 0),
  heartRate: fixed(second.heartRate, 0),
  power: fixed(second.power, 0),
  targetPower: fixed(second.targetPower, 0),
  speed: fixed(second.speed, 1),
  distance: fixed(second.distance ?? 0, 2),
})

const fixed = (value: number | null, decimals: number) => (value === null ? null : Number(value.toFixed(decimals)))
