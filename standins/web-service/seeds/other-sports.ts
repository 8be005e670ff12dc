import { randomUUID } from 'node:crypto'
import { DateTime } from 'luxon'
import { ActivityKey, ActivityType, ActivityMetricType as Metric, StressEstimateType } from '../../../src/enums/activity'
import { OpenType } from '../../../src/enums/planning'
import { ClientSupportLevel, ExternalService } from '../../../src/enums/services'
import { addDays, type Calendar } from '../calendar'
import { newNumber, saveMetrics } from '../metrics'
import type { Store } from '../store'
import { activeSeconds, climbOf, onLap, type Recording, record, rideRow, type Stretch, summariesOf } from './recording'

/** Adds activities to the demo member's calendar that aren't inside workouts, both completed and planned. */
export function addOtherSports(store: Store, calendar: Calendar, today: string, now: number) {
  const { member } = calendar
  const { ftp, tzdbIdentifier: zone } = store.one('member', member, member)!
  // Start of an activity that was completed today: two hours ago, or the start of the day if that is later.
  const thisMorning = new Date(Math.max(+DateTime.fromMillis(now, { zone }).startOf('day'), now - 2 * hour)).toISOString()
  store.write('ride', member, rideOutside(member, ftp, thisMorning))
  const ago = (days: number) => new Date(now - days * 24 * hour).toISOString()
  for (const { metrics, values, ...activity } of [run(ftp, ago(2)), swim(ago(4)), gym(ago(6))]) {
    store.write('activity', member, activity)
    saveMetrics(store, 'activityMetric', member, { activityId: activity.id }, metrics)
    for (const [key, value] of Object.entries(values))
      store.write('activityValue', member, { id: newNumber(), activityId: activity.id, key: Number(key), value })
  }

  const { id: plannedActivityId, workoutId } = calendar.planWorkout(outsideWorkout, today)
  store.write('externalWorkoutSync', member, {
    id: newNumber(),
    externalId: 'wahoo-1',
    providerType: ExternalService.Wahoo,
    syncSuccess: true,
    scheduledDate: today,
    plannedActivityId,
    workoutId,
    calendarRecurrenceId: null,
  })
  for (const [days, details, metrics] of plans) {
    const { id } = calendar.plan(addDays(today, days), { stressEstimateType: StressEstimateType.Uir, ...details })
    saveMetrics(store, 'plannedActivityMetric', member, { plannedActivityId: String(id) }, metrics)
  }
}

const minute = 60
const hour = 3_600_000
const outsideWorkout = 2701

const sets = (core: number, full: number, lower: number, upper: number) => ({
  [Metric.WorkingSetsCore]: core,
  [Metric.WorkingSetsFullBody]: full,
  [Metric.WorkingSetsLowerBody]: lower,
  [Metric.WorkingSetsUpperBody]: upper,
})

const plans: [days: number, details: object, metrics?: Record<string, number>][] = [
  [0, { name: 'Solo Ride', openType: OpenType.SoloRide, duration: '01:15:00', stressEstimateValue: 5 }],
  [1, { name: 'Easy Run', type: ActivityType.Running, duration: '00:40:00', stressEstimateValue: 3 }],
  [2, { name: 'Technique Swim', type: ActivityType.Swimming, duration: '00:45:00', distance: 2000, stressEstimateValue: 4 }],
  [3, { name: 'Legs and Core', type: ActivityType.StrengthTraining, duration: '00:45:00', stressEstimateValue: 5 }, sets(4, 0, 8, 2)],
  [4, { name: 'Group Ride', openType: OpenType.GroupRide, duration: '02:00:00', timeOfDay: '10:00:00', stressEstimateValue: 6 }],
]

function rideOutside(memberId: number, ftp: number, dateTime: string) {
  const { seconds, intervals } = record([
    [10 * minute, 125, 6.9, 84, 112, 'Warm-up'],
    [8 * minute, 212, 9.1, 91, 152, 'Interval 1'],
    [4 * minute, 115, 6.6, 80, 124, 'Recovery 1'],
    [3 * minute, 212, 9.1, 91, 152, 'Interval 2'],
    // The rider waits at a traffic light in these seconds.
    [20, 0, 0, 0, 138],
    [5 * minute, 212, 9.1, 91, 154],
    [4 * minute, 115, 6.6, 80, 124, 'Recovery 2'],
    [8 * minute, 216, 9.2, 92, 156, 'Interval 3'],
    [17 * minute, 130, 7.2, 83, 118, 'Way Home'],
  ])
  const route = onLap(seconds)
  const kilometresAnHour = (speed: number) => Math.round(36 * speed) / 10
  const distance = route.at(-1)!.d
  const outsideInfo = {
    workoutName: 'Round the Fens',
    source: ExternalService.Wahoo,
    elevationGain: climbOf(route),
    averageSpeed: kilometresAnHour(distance / activeSeconds(route)),
    maxSpeed: kilometresAnHour(Math.max(...route.map(({ s }) => s))),
  }
  return rideRow({ seconds: route, intervals }, { memberId, ftp, dateTime, distance: kilometres(distance), outsideInfo })
}

/** The cadence of a run counts the steps of one foot, as running sensors do. */
const fiveKilometres: Stretch[] = [
  [6 * minute, 215, 2.7, 82, 135, 'Kilometre 1'],
  [6 * minute, 238, 2.8, 84, 148, 'Kilometre 2'],
  [6 * minute, 242, 2.8, 85, 152, 'Kilometre 3'],
  [6 * minute, 246, 2.85, 85, 155, 'Kilometre 4'],
  [6 * minute, 225, 2.75, 83, 150, 'Kilometre 5'],
]

function run(ftp: number, dateTime: string) {
  const { seconds, intervals } = record(fiveKilometres)
  const route = onLap(seconds)
  const recording = { seconds: route, intervals }
  const { averagePower, normalizedPower, kj } = summariesOf(recording, ftp)[0]!
  const distance = route.at(-1)!.d
  const most = (of: (second: (typeof route)[number]) => number) => Math.max(...route.map(of))
  const file = fileOf(ActivityType.Running, 'running', dateTime, recording)
  return activity(file, {
    externalName: 'Morning Run',
    dateTime,
    stressEstimateType: StressEstimateType.Uir,
    stressEstimateValue: 4,
    distance: kilometres(distance),
    startLocation: `${route[0]!.lat},${route[0]!.lng}`,
    averagePower,
    normalizedPower,
    kj,
    maximumPower: most(({ w }) => w!),
    effectivePowerTicks: seconds.length,
    averageSpeed: distance / activeSeconds(route),
    maximumSpeed: most(({ s }) => s),
    elevationGain: climbOf(route),
    excludeFromRankings: false,
    excludeFromPersonalRecords: false,
    powerSource: null,
    data: { workoutDataPoints: route, workoutFilePoints: [], extendIntervals: [] },
    intervals: file.intervals,
    metrics: {},
    values: { [ActivityKey.ExternalActivitySport]: 'running', [ActivityKey.ExternalActivityHasGpsData]: 'true' },
  })
}

/** The 23 laps of the swim: for each the number of pool lengths, and the seconds for one length. */
const laps = [[8, 30], ...times(8, [2, 23]), ...times(6, [4, 26]), ...times(4, [3, 25]), [4, 31], [8, 28], [4, 32], [12, 29]] as [
  lengths: number,
  pace: number,
][]
const poolLength = 25
const yard = 0.9144
const pause = 10

function swim(dateTime: string) {
  const seconds: Recording['seconds'] = []
  const intervals: { start: number; end: number; name: string }[] = []
  let lengths = 0
  const goOn = (count: number, speed: number, cadence: number, heartRate: number) => {
    // The distance of the swim grows only at the end of a lap, as watches count a length when it's done.
    const d = Math.round(lengths * poolLength * yard * 100) / 100
    for (let second = 0; second < count; second++)
      seconds.push({
        t: seconds.length + 1,
        d,
        s: speed,
        c: cadence,
        h: Math.round(heartRate + 4 * Math.sin(seconds.length / 40)),
        w: null,
      })
  }
  for (const [index, [count, pace]] of laps.entries()) {
    const start = seconds.length
    for (let length = 0; length < count; length++, lengths++)
      goOn(pace, Math.round((100 * poolLength * yard) / pace) / 100, 44 - Math.round(pace / 2), 175 - pace)
    intervals.push({ start, end: seconds.length, name: `Lap ${index + 1}` })
    goOn(pause, 0, 0, 130)
  }
  const file = {
    ...fileOf(ActivityType.Swimming, 'swimming', dateTime, { seconds, intervals }),
    subSport: 'lap_swimming',
    poolLength,
    poolLengthUnit: 'Statute',
  }
  return activity(file, {
    externalName: 'Pool Swim',
    dateTime,
    stressEstimateType: StressEstimateType.Uir,
    stressEstimateValue: 4,
    metrics: {
      [Metric.Distance]: file.distance,
      [Metric.ActiveDuration]: file.activeDuration,
      [Metric.PoolLength]: poolLength,
      [Metric.PoolLengthUnit]: 1,
    },
    values: { [ActivityKey.ExternalActivitySport]: 'swimming', [ActivityKey.ExternalActivitySubSport]: 'lap_swimming' },
  })
}

function gym(dateTime: string) {
  const { seconds } = record([[40 * minute, null, 0, 0, 118]])
  const file = fileOf(ActivityType.StrengthTraining, 'training', dateTime, { seconds, intervals: [] })
  return activity(
    { ...file, activeDuration: seconds.length },
    {
      externalName: 'Strength Training',
      dateTime,
      stressEstimateType: StressEstimateType.Uir,
      stressEstimateValue: 5,
      metrics: { ...sets(3, 2, 6, 5), [Metric.ActiveDuration]: seconds.length },
      values: { [ActivityKey.ExternalActivitySport]: 'training', [ActivityKey.ExternalActivitySubSport]: 'strength_training' },
    },
  )
}

/** The content of a recorded file of another sport than cycling, as the service returns it. */
function fileOf(activityType: ActivityType, sport: string, dateTime: string, { seconds, intervals }: Recording) {
  const laps = intervals.filter(({ name }) => name !== 'Workout')
  return {
    activityType,
    decodeType: null,
    sport,
    subSport: null as string | null,
    poolLength: null as number | null,
    poolLengthUnit: null as string | null,
    duration: seconds.length,
    activeDuration: activeSeconds(seconds),
    distance: seconds.at(-1)!.d,
    dataPoints: seconds.map(({ t, d, c, h, w, s, lat = null, lng = null, alt = null }) => ({
      tick: t - 1,
      distance: d,
      cadence: c,
      heartRate: h,
      watts: w,
      speed: s,
      latitude: lat,
      longitude: lng,
      elevationInMeters: alt,
      status: null,
      time: new Date(Date.parse(dateTime) + 1000 * t).toISOString(),
    })),
    intervals: laps.map(({ start, end, name }) => ({ startTick: start, endTick: end, title: name, isCustom: false })),
    intervalSummaries: laps.map(({ start, end, name }, index) => {
      const distance = (seconds[end] ?? seconds.at(-1)!).d - seconds[start]!.d
      return {
        id: index + 1,
        title: name,
        startTick: start,
        endTick: end,
        movingTime: end - start,
        distance: Math.round(distance * 100) / 100,
      }
    }),
  }
}

interface Details {
  metrics: Record<string, number>
  values: Record<string, string>
  /** Other fields of the stored record. */
  [field: string]: unknown
}

function activity(file: ReturnType<typeof fileOf>, details: Details) {
  const { activityType: type, duration, activeDuration } = file
  return {
    type,
    duration,
    activeDuration,
    clientSupportLevel: ClientSupportLevel.AllActivityTypes,
    weight: null,
    externalSource: ExternalService.Garmin,
    isExternal: true,
    isManualMatch: false,
    notes: '',
    useInTssScore: true,
    ...details,
    id: randomUUID() as string,
    file,
  }
}

const kilometres = (metres: number) => Math.round(metres / 10) / 100

function times<T>(count: number, item: T): T[] {
  return Array<T>(count).fill(item)
}
