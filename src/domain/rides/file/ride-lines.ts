// What a ride's file is made of, a line for each record.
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
  /** The ride stood still. Such a line has the tick of the last second ridden. */
  Paused = 2,
}

/** A second of a ride. What wasn't measured is null. */
export interface RideSecond {
  ticks: number
  cadence: number | null
  heartRate: number | null
  power: number | null
  /** In km/h. */
  speed: number | null
  /** What the trainer was driven to. */
  targetPower: number | null
  distance: number | null
  /** The target as the second began: another one where the course makes a step. */
  startTargetPower: number | null
  latitude: number | null
  longitude: number | null
  /** In metres. */
  altitude: number | null
  status: TickStatus
  time: Date | null
  /** The times between heartbeats, in milliseconds. */
  rrIntervals: readonly number[] | null
}

/** One in which nothing was measured. */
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

/** The figures of one interval. The one named "Workout" is the whole ride. */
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

/** An interval of a run from another service. It reads as a summary without figures. */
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
