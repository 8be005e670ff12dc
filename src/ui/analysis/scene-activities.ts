// Sample activities for the component gallery, tests and performance measurements.
import { range } from 'd3-array'
import { actionBound, extendObservable, makeAutoObservable, observableRef } from 'mobx'
import type { IntervalSummary, RideSecond } from '../../domain/rides/file/ride-lines'
import { emptySecond, TickStatus } from '../../domain/rides/file/ride-lines'
import { lapFigures } from '../../domain/rides/stretch-figures'
import type { CoursePoint } from '../../domain/workouts/workout-text'
import { ActivityType } from '../../enums/activity'
import type { IntervalFocus } from './interval-focus'

/** Holds the highlighted interval of a sample activity. In the application, the view models of side panels do so. */
export class SceneFocus implements IntervalFocus {
  startTick: number | null = null
  endTick: number | null = null
  hoverTick: number | null = null
  intervalHoverStartTick: number | null = null
  intervalHoverEndTick: number | null = null

  constructor() {
    makeAutoObservable(this, { setSelectedInterval: actionBound, setHoverInterval: actionBound, updateHoverTick: actionBound })
  }

  setSelectedInterval(start: number | null, end: number | null) {
    this.startTick = start
    this.endTick = end
  }

  setHoverInterval(start: number | null, end: number | null) {
    this.intervalHoverStartTick = start
    this.intervalHoverEndTick = end
  }

  updateHoverTick(tick: number | null) {
    this.hoverTick = tick
  }
}

interface Effort {
  name: string
  seconds: number
  ftpPercent: number
}

const ftp = 250

/** The efforts of a sample workout: sets of ten bursts of 30 seconds, each set after ten easy minutes. */
const efforts = (minutes: number): Effort[] => {
  const set = range(10).flatMap((burst): Effort[] => [
    { name: `Burst ${burst + 1}`, seconds: 30, ftpPercent: 150 },
    { name: 'Recovery', seconds: 30, ftpPercent: 50 },
  ])
  return range(minutes / 20).flatMap((at) => [{ name: `Endurance ${at + 1}`, seconds: 600, ftpPercent: 65 }, ...set])
}

/** A sample indoor ride that meets all targets of its workout, but has no heart rate for one minute of each hour. */
export function insideRide(minutes: number) {
  const course: CoursePoint[] = []
  const workoutData: RideSecond[] = []
  const intervalData: IntervalSummary[] = []
  let heartRate = 95
  let tick = 0
  for (const { name, seconds, ftpPercent } of efforts(minutes)) {
    const start = tick
    const end = tick + seconds
    const target = Math.round((ftp * ftpPercent) / 100)
    course.push({ seconds: start, ftpPercent }, { seconds: end, ftpPercent })
    for (; tick < end; tick++) {
      heartRate += (85 + target / 3.2 - heartRate) / 50
      workoutData.push({
        ...emptySecond(tick),
        power: Math.round(target + 6 * Math.sin(tick / 3) + 4 * Math.sin(tick / 7.7)),
        cadence: Math.round(88 + 2 * Math.sin(tick / 5) + 3 * Math.sin(tick / 97)),
        heartRate: tick % 3600 > 700 && tick % 3600 < 760 ? null : Math.round(heartRate),
        speed: 32,
        targetPower: target,
      })
    }
    const figures = { averagePower: target, normalizedPower: target + 2, averageHeartRate: heartRate, averageCadence: 88, isTest: false }
    const unseen = { kilojoules: 0, averageTargetPower: target, trainingStressScore: 0, intensityFactor: 0, distance: 0 }
    intervalData.push({ name, start, end, ...figures, ...unseen })
  }
  workoutData.push({ ...workoutData.at(-1)!, ticks: tick })
  const whole = { ...intervalData[0]!, name: 'Workout', start: 0, end: tick }
  return { sparseCourseData: course, workoutData, intervalData: [whole, ...intervalData] }
}

/** A sample outside ride over hills, with stops of twenty seconds at traffic lights. */
export function outsideRide(minutes: number) {
  let distance = 0
  const workoutData = range(minutes * 60).map((tick): RideSecond => {
    const isWaiting = tick % 1800 > 900 && tick % 1800 <= 920
    const climb = Math.cos(tick / 500)
    const speed = isWaiting ? 0 : 8.5 - 3 * climb
    distance += speed
    return {
      ...emptySecond(tick),
      power: isWaiting ? 0 : Math.max(0, Math.round(175 + 90 * climb + 60 * Math.sin(tick / 4) * Math.sin(tick / 31))),
      cadence: isWaiting ? 0 : Math.round(84 + 6 * Math.sin(tick / 40)),
      heartRate: Math.round(138 + 18 * Math.cos((tick - 60) / 500)),
      altitude: 420 + 110 * Math.sin(tick / 500),
      speed,
      distance,
      status: isWaiting ? TickStatus.Paused : TickStatus.None,
    }
  })
  return { workoutData, intervalData: [] }
}

export const sceneRide = (data: ReturnType<typeof insideRide> | ReturnType<typeof outsideRide>) =>
  extendObservable(
    new SceneFocus(),
    {
      rideData: data,
      workoutRecord: { ftp, originalFtp: ftp },
      ftp,
      isOutside: !('sparseCourseData' in data),
      isMetric: true,
      loadData: async () => {},
    },
    { rideData: observableRef, loadData: false },
  )

/** An interval that has only a name, a start and an end, as other services send it. */
export const importedInterval = (name: string, start: number, end: number): IntervalSummary => ({
  name,
  start,
  end,
  isTest: false,
  kilojoules: 0,
  averageCadence: 0,
  averageHeartRate: 0,
  averagePower: 0,
  averageTargetPower: 0,
  normalizedPower: 0,
  trainingStressScore: 0,
  intensityFactor: 0,
  distance: 0,
})

/** A sample run of 45 minutes with a stop, recorded by a watch that gives the heart rate only every five seconds. */
const runSeconds = () => {
  let distance = 0
  return range(2700).flatMap((tick): RideSecond[] => {
    const speed = tick % 600 < 300 ? 2.9 + 0.1 * Math.sin(tick / 20) : 3.7 + 0.1 * Math.sin(tick / 9)
    if (tick > 1000 && tick < 1060) return []
    distance += speed
    return [
      {
        ...emptySecond(tick),
        speed,
        distance,
        power: Math.round(78 * speed),
        cadence: Math.round(78 + 2.5 * speed),
        altitude: 60 + 8 * Math.sin(tick / 400),
        heartRate: tick % 5 ? null : Math.round(120 + 13 * speed + tick / 300),
        status: tick === 1000 ? TickStatus.Paused : TickStatus.None,
      },
    ]
  })
}

/** A sample swim of 23 laps in a pool of 25 yards. The last lap is the longest. */
const swim = () => {
  const workoutData: RideSecond[] = []
  let distance = 0
  const laps = range(1, 24).map((lap) => {
    const lengths = lap === 23 ? 8 : lap % 3 ? 2 : 4
    const speed = lengths === 2 ? 1.35 : 1.15
    const startTick = workoutData.length
    const seconds = Math.round((lengths * 22.86) / speed)
    for (const second of range(seconds + 15)) {
      const isResting = second >= seconds
      distance += isResting ? 0 : speed
      const cadence = isResting ? 0 : Math.round(24 * speed)
      const heartRate = Math.round(118 + 22 * speed - (isResting ? second - seconds : 0))
      workoutData.push({ ...emptySecond(workoutData.length), speed: isResting ? 0 : speed, distance, cadence, heartRate })
    }
    return { id: lap, title: `Lap ${lap}`, startTick, endTick: startTick + seconds, distance: lengths * 22.86 }
  })
  return { workoutData, laps }
}

export function sceneRun() {
  const workoutData = runSeconds()
  const intervals = range(9).map((at) => importedInterval(`Interval ${at + 1}`, at * 300, at * 300 + 300))
  const kind = { type: ActivityType.Running, isSwimmingActivity: false, swimUnitIsMetric: true, isMetric: true }
  return Object.assign(new SceneFocus(), { ...kind, workoutData, intervals, isOutside: true, loading: false })
}

export function sceneSwim() {
  const { workoutData, laps } = swim()
  const activityType = ActivityType.Swimming
  const calculatedIntervals = lapFigures({ workoutData, intervalSummaries: laps, activityType })
  const kind = { type: activityType, isSwimmingActivity: true, swimUnitIsMetric: false, isMetric: true }
  return Object.assign(new SceneFocus(), { ...kind, workoutData, calculatedIntervals, isOutside: true, loading: false })
}
