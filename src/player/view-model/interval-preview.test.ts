import { expect, test } from 'vitest'
import { makeCourseAtTick } from '../course/course-at-tick'
import { IntervalNavigator } from './interval-preview'
import { PowerGaugeModel } from './power-gauge'

const interval = (name: string, start: number, end: number, isFake = false) => ({ name, start, end, isFake, isTest: false })
const course = (seconds: number[]) =>
  makeCourseAtTick({
    workoutId: 7,
    basedOnFtp: 200,
    trainerModes: [],
    workoutTexts: [],
    isRampTest: false,
    intensity: 100,
    sparsePoints: seconds.map((second, index) => ({ seconds: second, ftpPercent: 40 + 10 * index })),
    intervals: [
      interval('Workout', 0, 1200),
      interval('Fake', 0, 600, true),
      interval('Threshold 1', 600, 900),
      interval('Fake', 900, 1200, true),
    ],
  })

test('upcoming intervals are named as riders know them', () => {
  let tick = 0
  const preview = (isRampTest: boolean, ...seconds: number[]) =>
    new IntervalNavigator(
      () => course(seconds),
      () => tick,
      () => isRampTest,
    )
  const ahead = preview(false, 0, 600, 600.4, 900, 900, 1200)
  expect(ahead.previewIntervals).toEqual([
    { name: 'Warmup', start: 0, end: 600, ftpRange: [0.4, 0.5] },
    { name: 'Threshold', start: 600.4, end: 900, ftpRange: [0.6, 0.7] },
    { name: 'Cooldown', start: 900, end: 1200, ftpRange: [0.8, 0.9] },
  ])
  const places = [0, 600, 601, 1200].map((second) => {
    tick = second
    return [ahead.currentIndex, ahead.anchorIndex]
  })
  expect(places).toEqual([
    [0, 0],
    [-1, 1],
    [1, 1],
    [-1, 3],
  ])
  expect(preview(true, 0, 600, 600, 900, 900, 1200).previewIntervals.map(({ name }) => name)).toEqual(['Warmup', 'Threshold', 'Rest'])
  expect(preview(false, 0, 600, 600.6, 900, 900, 1200).previewIntervals).toHaveLength(2)
  expect(preview(false, 0, 600, 900).previewIntervals).toEqual([])
})

test.each([
  [250, 252, [25, 25.2, 67, 159, 31]],
  [200, 210, [20, 21, 91, 105, 25]],
  [150, 250, [15, 25, 128, 24, 16]],
])('with %i W instead of %i W the gauge turns red', (smoothedPower, targetPower, expected) => {
  const inputs = { smoothedPower, targetPower, maxWatts: 1000, intervalStartTick: 60, tick: 60, averagePower: 100, showDot: true }
  const gauge = new PowerGaugeModel(inputs)
  const { r, g, b } = gauge.color!
  expect([gauge.smoothedPowerPercent, gauge.targetPowerPercent, r, g, b]).toEqual(expected)
  expect(gauge.averageIntervalPowerPercent).toBe(smoothedPower / 10)
  expect(new PowerGaugeModel({ ...inputs, tick: 61 }).averageIntervalPowerPercent).toBe(10)
  expect(new PowerGaugeModel({ ...inputs, maxWatts: 0 }).smoothedPowerPercent).toBeNull()
})
