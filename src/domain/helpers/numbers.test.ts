import { expect, test } from 'vitest'
import { percentChange, percentChangeSign, percentOf, roundTo, roundToDigits } from './numbers'

test.each([
  [roundTo, [3.04996, 1], 3.1],
  [roundTo, [4.05, 1], 4.1],
  [roundTo, [9.96, 1], 10],
  [roundToDigits, [1.005, 2], 1.01],
  [roundToDigits, [-2.5, 0], -3],
  [percentOf, [75, 250], 188],
  [percentChange, [3, 4], 33.3],
  [percentChange, [0, 4], 0],
  [percentChangeSign, [5, 4], '-'],
  [percentChangeSign, [5, 5], '±'],
])('%o of %j is %s', (rule: (...args: any[]) => unknown, values, result) => {
  expect(rule(...values)).toBe(result)
})
