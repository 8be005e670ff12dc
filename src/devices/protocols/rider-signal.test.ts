import { expect, test } from 'vitest'
import { hasSensorData } from './rider-signal'

test.each([
  [null, null, null, false, false],
  [null, 0, 0, false, false],
  [0, 0, 0, false, true],
  [72, null, null, true, true],
  [null, 0, 85, true, true],
  [null, 100, null, true, true],
])('a rider is detected, or not, from a heart rate of %s, %s W and %s rpm', (heartRate, power, cadence, nonZero, anyReading) => {
  const sample = { heartRate, power, cadence }
  expect([hasSensorData(sample, 'non-zero'), hasSensorData(sample, 'any-reading')]).toEqual([nonZero, anyReading])
})
