import { expect, test } from 'vitest'
import { ActivityType } from '../../enums/activity'
import { emptySecond, type RideSecond, TickStatus } from './file/ride-lines'
import { lapFigures, stretchFigures } from './stretch-figures'

/** An hour of cycling outside at 10 m/s and 200 W, up a slope of 1 %. */
const ride = (changes: (tick: number) => Partial<RideSecond> = () => ({})) =>
  Array.from({ length: 3601 }, (_, ticks) => ({
    ...emptySecond(ticks),
    power: 200,
    cadence: 90,
    heartRate: 140,
    speed: 10,
    distance: 10 * ticks,
    altitude: 100 + ticks / 10,
    ...changes(ticks),
  }))
const isBetween = (tick: number, from: number, to: number) => tick >= from && tick < to
const standing = { power: 0, cadence: 0, speed: 0 }

test('figures of a whole ride', () => {
  const { elevationGain, ...figures } = stretchFigures(ride())
  expect(figures).toEqual({
    averagePower: 200,
    maxPower: 200,
    averageHeartRate: 140,
    maxHeartRate: 140,
    averageCadence: 90,
    maxCadence: 90,
    averageSpeed: 10,
    maxSpeed: 10,
    minSpeed: 10,
    distance: 36_000,
    averageGrade: 1,
    minElevation: 100,
    maxElevation: 460,
    activeDuration: 3600,
    totalDuration: 3600,
  })
  expect(elevationGain).toBeCloseTo(360, 0)
})

test.each<[what: string, seconds: RideSecond[], expected: Partial<ReturnType<typeof stretchFigures>>]>([
  ['20 s at a light', ride((tick) => (isBetween(tick, 700, 720) ? standing : {})), { activeDuration: 280, totalDuration: 300 }],
  ['a light at its end', ride((tick) => (isBetween(tick, 890, 920) ? standing : {})), { activeDuration: 290 }],
  [
    'a pause, in which only the heart counts',
    ride((tick) => (isBetween(tick, 700, 750) ? { status: TickStatus.Paused, power: 900, heartRate: 110 } : {})),
    { activeDuration: 250, averagePower: 200, averageHeartRate: 135 },
  ],
  ['missing seconds', ride().filter(({ ticks }) => !isBetween(ticks, 700, 760)), { activeDuration: 300, averagePower: 200 }],
  [
    'seconds that fill a gap',
    ride((tick) => (isBetween(tick, 700, 760) ? { ...emptySecond(tick), status: TickStatus.Injected } : {})),
    { activeDuration: 300, averagePower: 200, distance: 3000 },
  ],
  ['a rider who coasts', ride((tick) => (tick % 2 ? { power: 0, cadence: 0 } : {})), { averagePower: 100, averageCadence: 90 }],
  [
    'no sensor at all',
    Array.from({ length: 1000 }, (_, tick) => emptySecond(tick)),
    { averagePower: null, averageHeartRate: null, averageSpeed: null, averageGrade: null, elevationGain: 0, activeDuration: 300 },
  ],
  ['nothing', [], { activeDuration: 0, totalDuration: 0, distance: 0, averagePower: null }],
])('five minutes with %s', (_, seconds, expected) => {
  expect(stretchFigures(seconds, ActivityType.Cycling, [600, 900])).toMatchObject(expected)
})

test('a hike without a step sensor is active while its speed is above 0', () => {
  const hike = ride((tick) => ({ power: null, cadence: null, ...(tick < 600 && { speed: 0 }) }))
  expect(stretchFigures(hike, ActivityType.Hiking).activeDuration).toBe(3000)
})

test('a lap has the figures that its device reports, and computed ones where these are missing', () => {
  const lap = { id: 3, title: 'Lap 3', startTick: 600, endTick: 900, distance: 25, avgHeartRate: 150, maxHeartRate: 0, movingTime: 20 }
  const workoutData = ride((tick) => ({ heartRate: tick < 300 ? 160 : 140 }))
  // The device counted the activity's first second as 600, so the lap from 600 to 900 covers the first five minutes.
  const dataPoints = workoutData.map(({ ticks }) => ({ tick: ticks + 600 }))
  const [figures] = lapFigures({ intervalSummaries: [lap], workoutData, dataPoints, activityType: ActivityType.Swimming })
  expect(figures).toMatchObject({
    title: 'Lap 3',
    distance: 25,
    activeDuration: 20,
    averageSpeed: 1.25,
    averageHeartRate: 150,
    maxHeartRate: 160,
  })
})
