import { expect, test } from 'vitest'
import { ActivityMetricType, ActivityType } from '../../../src/enums/activity'
import { serviceForTests } from '../test-client'

const { ask } = serviceForTests({ rides: { count: 1, minutes: 1, withOtherSports: true } })

const all = async (path: string) => {
  const { body: stubs } = await ask(`GET ${path}`)
  return (await ask(`GET ${path}?ids=${stubs.map(({ id }: { id: string }) => id)}`)).body
}
const activity = async (type: ActivityType) => (await all('v1/activities')).find((one: any) => one.type === type)

test('the outside ride stops at a light in its second interval, and its distance follows from its speeds', async () => {
  const ride = (await all('v4/workoutrecords')).find(({ outsideInfo }: any) => outsideInfo)
  const seconds: any[] = ride.data.workoutDataPoints
  const standing = seconds.filter(({ s, w, c }) => !s && !w && !c).map(({ t }) => t)
  const { startTick, endTick } = ride.intervals.find(({ description }: any) => description === 'Interval 2')
  expect([standing.length, standing[0] > startTick, standing.at(-1) < endTick]).toEqual([20, true, true])
  expect({ duration: ride.duration.slice(0, 8), activeDuration: ride.activeDuration }).toEqual({
    duration: '00:59:20',
    activeDuration: 3540,
  })

  const metres = (a: any, b: any) => Math.hypot(a.lat - b.lat, (a.lng - b.lng) * Math.cos((a.lat * Math.PI) / 180)) * 111_320
  const length = seconds.slice(1).reduce((sum, second, at) => sum + metres(second, seconds[at]), 0)
  expect(length / 1000).toBeCloseTo(ride.distance, 1)
  expect(metres(seconds[0], seconds.at(-1))).toBeLessThan(100)
  expect(ride.outsideInfo.elevationGain).toBeGreaterThan(100)
})

test('the swim has 23 laps in a 25-yard pool, the last of them the longest', async () => {
  const swim = await activity(ActivityType.Swimming)
  const { intervalSummaries, distance, poolLengthUnit } = (await ask(`GET v1/activities/${swim.id}`)).body
  const yards = intervalSummaries.map((lap: any) => Math.round(lap.distance / 0.9144))
  expect({ yardsCount: yards.length, yards: yards.at(-1), max: Math.max(...yards), poolLengthUnit }).toEqual({
    yardsCount: 23,
    yards: 300,
    max: 300,
    poolLengthUnit: 'Statute',
  })
  expect(yards.every((length: number) => length % 25 === 0)).toBe(true)
  const metrics = (await all('v1/activitymetrics')).filter(({ activityId }: any) => activityId === swim.id)
  const swum = yards.reduce((sum: number, length: number) => sum + length, 0)
  expect(metrics.find(({ type }: any) => type === ActivityMetricType.Distance).value).toBe(distance)
  expect(Math.round(distance / 0.9144)).toBe(swum)
})

test('the run has power from its first minute on, and a place where it started', async () => {
  const run = await activity(ActivityType.Running)
  const { workoutDataPoints: seconds } = run.data
  expect(seconds[0].w).toBeGreaterThan(0)
  expect(run.startLocation).toBe(`${seconds[0].lat},${seconds[0].lng}`)
  expect(run.distance).toBeCloseTo(seconds.at(-1).d / 1000, 1)
})
