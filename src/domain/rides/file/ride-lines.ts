// The kinds of lines in a ride's file, such as one for each second and one for each interval.
import type { CoursePoint, WorkoutInterval } from '../../workouts/workout-text'
import type { ExtendInterval } from '../course'
import { code, figure, flag, laterFlag, lineOf, milliseconds, name, percent, reading, reserved, tick, time } from './line-fields'

export const coursePointLine = lineOf<CoursePoint>('0', 'ICourseData', {
  seconds: tick,
  ftpPercent: percent,
})

export const courseIntervalLine = lineOf<WorkoutInterval>('1', 'ICourseIntervalData', {
  start: tick,
  end: tick,
  name,
  isTest: flag,
  isFake: laterFlag,
})

export enum TickStatus {
  None = 0,
  Injected = 1,
  /** The ride was paused in this second. It has the same number as the last second that was ridden. */
  Paused = 2,
}

/** One second of a ride, with its sensor readings. Those that weren't measured are null. */
export interface RideSecond {
  ticks: number
  cadence: number | null
  heartRate: number | null
  power: number | null
  /** Speed in km/h. */
  speed: number | null
  /** Target power in watts that the trainer was set to. */
  targetPower: number | null
  distance: number | null
  /** Target power at the start of the second. It differs from `targetPower` if the workout's target jumps in this second. */
  startTargetPower: number | null
  latitude: number | null
  longitude: number | null
  /** Altitude in metres. */
  altitude: number | null
  status: TickStatus
  time: Date | null
  /** The times between heartbeats, in milliseconds. */
  rrIntervals: readonly number[] | null
}

/** A second without any readings. */
export const emptySecond = (ticks: number): RideSecond => ({
  ticks,
  cadence: null,
  heartRate: null,
  power: null,
  speed: null,
  targetPower: null,
  distance: 0,
  startTargetPower: null,
  latitude: null,
  longitude: null,
  altitude: null,
  status: TickStatus.None,
  time: null,
  rrIntervals: null,
})

export const rideSecondLine = lineOf<RideSecond>('2', 'IWorkoutData', {
  ticks: tick,
  cadence: reading(0),
  heartRate: reading(0),
  power: reading(0),
  speed: reading(),
  reserved,
  targetPower: reading(0),
  distance: reading(),
  startTargetPower: reading(0, ''),
  latitude: reading(8),
  longitude: reading(8),
  altitude: reading(1),
  status: code,
  time,
  rrIntervals: milliseconds,
})

/** Averages and totals of one interval of a ride. The interval named "Workout" covers the whole ride. */
export interface IntervalSummary {
  start: number
  end: number
  name: string
  isTest: boolean
  kilojoules: number
  averageCadence: number
  averageHeartRate: number
  averagePower: number
  averageTargetPower: number
  normalizedPower: number
  trainingStressScore: number
  intensityFactor: number
  distance: number
}

export const intervalSummaryLine = lineOf<IntervalSummary>('3', 'IIntervalData', {
  start: tick,
  end: tick,
  name,
  isTest: flag,
  kilojoules: figure,
  averageCadence: figure,
  averageHeartRate: figure,
  averagePower: figure,
  averageTargetPower: figure,
  normalizedPower: figure,
  trainingStressScore: figure,
  intensityFactor: figure,
  distance: figure,
})

/** An interval of a run that was imported from another service. When the file is read again, it has no averages. */
export interface ImportedInterval {
  startTick: number
  endTick: number
  title: string
  isCustom: boolean
}

export const importedIntervalLine = lineOf<ImportedInterval>('3', 'IIntervalData', {
  startTick: tick,
  endTick: tick,
  title: name,
  isCustom: flag,
})

export const extendIntervalLine = lineOf<ExtendInterval>('4', 'IExtendInterval', {
  start: tick,
  duration: tick,
  applied: flag,
  undo: laterFlag,
})
