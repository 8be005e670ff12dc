import { workouts } from '../../../src/db/seed/catalogue'
import { Calendar, todayOf } from '../calendar'
import type { Store } from '../store'
import { addOtherSports } from './other-sports'
import { rideRow, type Second, waver } from './recording'
import { planSeason } from './season'

export interface PastRides {
  count: number
  /** Duration of each past ride in minutes. Without it the rides last as long as their workouts. */
  minutes?: number
  /** Also adds activities outside, in the pool and in the gym, for the past and the coming days. */
  withOtherSports?: boolean
}

const twoDays = 2 * 86_400_000

/** Gives a member something to look at: a ride on every other day up to yesterday, and a season with races that begins this week. */
export function startTraining(store: Store, member: number, now: () => number, { count, minutes, withOtherSports }: PastRides) {
  const { ftp } = store.one('member', member, member)!
  const ridden = workouts.filter(({ progressionId, coursePoints }) => progressionId && coursePoints)
  const calendar = new Calendar(store, member, now)
  const today = todayOf(store, member, now())
  store.together(() => {
    for (let number = 0; number < count; number++) {
      const start = now() - 86_400_000 - number * twoDays
      store.write('ride', member, insideRide(ridden[(number * 7) % ridden.length]!, start, ftp, minutes, member))
    }
    planSeason(store, calendar, today)
    if (withOtherSports) addOtherSports(store, calendar, today, now())
  })
}

function insideRide(
  { id: workoutId, coursePoints, intervals }: (typeof workouts)[number],
  start: number,
  ftp: number,
  minutes = Number.POSITIVE_INFINITY,
  memberId: number,
) {
  const course = coursePoints.split(';').map((point) => point.split(',').map(Number) as [seconds: number, percent: number])
  const end = Math.min(course.at(-1)![0], minutes * 60)
  let step = 0
  let distance = 0
  const seconds = Array.from({ length: end }, (_, t): Second => {
    while (course[step + 1] && course[step + 1]![0] <= t) step++
    const target = Math.round((course[step]![1] / 100) * ftp)
    const power = Math.max(0, target + Math.round(12 * waver(t)))
    distance += 30 / 3600
    return { t: t + 1, c: 88 + Math.round(3 * Math.sin(t / 23)), d: distance, h: Math.round(95 + power / 4), w: power, s: 30, a: target }
  })
  const ridden = intervals.filter((interval) => interval.start < end)
  const row = rideRow({ seconds, intervals: ridden }, { memberId, ftp, workoutId, dateTime: new Date(start).toISOString(), distance })
  const workoutFilePoints = course.map(([t, percent]) => ({ t, v: Math.round((percent / 100) * ftp) }))
  return { ...row, data: { ...row.data, workoutFilePoints } }
}
