import { Duration } from 'luxon'
import { expect, test } from 'vitest'
import { ActivityType } from '../../enums/activity'
import { estimatedDuration, rpeLoad, tssFromIntensityFactor, workoutIntensity } from './stress'

const hours = (count: number) => Duration.fromObject({ hours: count })
const seconds = (count: number) => Duration.fromObject({ seconds: count })

test.each([
  [10, seconds(3600), 100],
  [10, seconds(3601), 95],
  [8, seconds(5400), 115],
  [5, hours(2), 105],
  [10, hours(16), 865],
  [5.5, hours(1), 60],
  [0.5, hours(1), 0],
  [11, hours(1), 0],
  [null, hours(1), 0],
])('a perceived effort of %s for %s gives a stress score of %i', (rating, duration, score) => {
  expect(rpeLoad(rating, duration)).toBe(score)
})

test('stress score, intensity and estimated duration', () => {
  expect(tssFromIntensityFactor(0.7, hours(16))).toBe(424)
  expect(tssFromIntensityFactor(0.75, hours(16).plus({ minutes: 40 }), { hasLastBand: false })).toBe(464)
  expect(workoutIntensity(0.75, hours(1))).toBeCloseTo(76.19, 2)
  expect(workoutIntensity(1, hours(0))).toBe(0)
  expect(estimatedDuration(ActivityType.Swimming)(1000).as('seconds')).toBe(1200)
  expect(estimatedDuration(ActivityType.Golf)(1000).as('seconds')).toBe(0)
})
