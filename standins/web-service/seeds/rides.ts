import { randomUUID } from 'node:crypto'
import { workouts } from '../../../src/db/seed/catalogue'
import { ActivityType } from '../../../src/enums/activity'
import { ClientSupportLevel } from '../../../src/enums/services'
import { Calendar, todayOf } from '../calendar'
import type { Store } from '../store'
import { planSeason } from './season'

export interface PastRides {
  count: number
  /** Rides end after so many minutes. Without it they last as long as their workouts. */
  minutes?: number
}

const twoDays = 2 * 86_400_000

/** Gives a member a ride every other day up to yesterday, and a season that begins this week. */
export function startTraining(store: Store, member: number, now: () => number, { count, minutes = Number.POSITIVE_INFINITY }: PastRides) {
  const { ftp } = store.one('member', member, member)!
  const ridden = workouts.filter(({ progressionId, coursePoints }) => progressionId && coursePoints)
  store.together(() => {
    for (let number = 0; number < count; number++) {
      const start = now() - 86_400_000 - number * twoDays
      store.write('ride', member, ride(ridden[(number * 7) % ridden.length]!, start, ftp, minutes * 60, member))
    }
    planSeason(store, new Calendar(store, member, now), todayOf(store, member, now()))
  })
}

function ride(workout: (typeof workouts)[number], start: number, ftp: number, longest: number, memberId: number) {
  const course = workout.coursePoints.split(';').map((point) => point.split(',').map(Number) as [seconds: number, percent: number])
  const end = Math.min(course.at(-1)![0], longest)
  let step = 0
  let distance = 0
  const points = Array.from({ length: end }, (_, t) => {
    while (course[step + 1] && course[step + 1]![0] <= t) step++
    const target = Math.round((course[step]![1] / 100) * ftp)
    // Nobody holds a target exactly: some watts up and down, in waves that don't repeat soon.
    const power = Math.max(0, target + Math.round(8 * Math.sin(t / 3) + 5 * Math.sin(t / 17)))
    distance += 30 / 3600
    return { t: t + 1, c: 88 + Math.round(3 * Math.sin(t / 23)), d: distance, h: Math.round(95 + power / 4), w: power, s: 30, a: target }
  })
  const summary = ({ start, end, name }: { start: number; end: number; name: string }) => {
    const within = points.slice(start, end)
    const mean = (value: (point: (typeof points)[number]) => number) =>
      Math.round(within.reduce((sum, point) => sum + value(point), 0) / within.length)
    const normalizedPower = Math.round(mean((point) => point.w ** 4) ** 0.25)
    return {
      description: name,
      typeId: name === 'Workout' ? 0 : 1,
      startTick: start,
      endTick: start + within.length,
      averageCadence: mean((point) => point.c),
      averageHeartRate: mean((point) => point.h),
      averageTargetPower: mean((point) => point.a),
      averagePower: mean((point) => point.w),
      normalizedPower,
      kj: Math.round(within.reduce((sum, point) => sum + point.w, 0) / 1000),
      tss: Math.round((within.length * (normalizedPower / ftp) ** 2) / 36),
    }
  }
  const intervals = workout.intervals.filter((interval) => interval.start < end).map(summary)
  const { averagePower, normalizedPower, kj, tss } = intervals[0]!
  return {
    id: randomUUID(),
    memberId,
    workoutId: workout.id,
    activityType: ActivityType.Cycling,
    clientSupportLevel: ClientSupportLevel.CanUseAiFtpV2,
    appVersion: '',
    os: '',
    dateTime: new Date(start).toISOString(),
    duration: end,
    activeDuration: end,
    distance,
    averagePower,
    normalizedPower,
    kj,
    tss,
    ftp,
    originalFtp: ftp,
    postRideFtp: 0,
    recommendedFtp: 0,
    notes: '',
    powerSource: null,
    groupWorkoutSessionId: null,
    isManualMatch: false,
    stressEstimateType: 0,
    stressEstimateValue: null,
    excludeFromPRs: false,
    excludeFromAiFtp: false,
    excludeFromProgressionHistory: false,
    useInTssScore: true,
    outsideInfo: null,
    intervals,
    data: {
      workoutFilePoints: course.map(([t, percent]) => ({ t, v: Math.round((percent / 100) * ftp) })),
      extendIntervals: [],
      workoutDataPoints: points,
    },
  }
}
