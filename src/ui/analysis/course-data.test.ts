import { expect, test } from 'vitest'
import { second } from '../../domain/rides/file/test-ride'
import { gradeAt, plannedEffortAt } from './course-data'

const course = (...points: [seconds: number, ftpPercent: number][]) => points.map(([seconds, ftpPercent]) => ({ seconds, ftpPercent }))
const steps = course([0, 50], [60, 50], [60, 100], [120, 100])

test.each([
  ['before a step', steps, 59, 50],
  ['at a step', steps, 60, 100],
  ['at the end', steps, 120, 100],
  ['after the end', steps, 121, null],
  ['on a ramp', course([0, 40], [10, 60]), 5, 50],
  ['without a course', [], 0, null],
])('The planned effort %s', (_, points, at, effort) => {
  expect(plannedEffortAt(points, at)).toBe(effort)
})

test.each([
  ['a steady climb', [100, 100.5, 101, 101.5, 102], [0, 10, 20, 30, 40], 5],
  ['a leap of the device', [100, 104.5, 104.5, 104.5, 104.5], [0, 10, 20, 30, 40], 0],
  ['a stop', [100, 101, 102, 103, 104], [7, 7, 7, 7, 7], 0],
  ['seconds without altitude and distance', [null, null, null], [null, null, null], null],
  ['a single second', [100], [10], null],
])('The grade of %s', (_, altitudes, distances, grade) => {
  const seconds = altitudes.map((altitude, at) => second(at, { altitude, distance: distances[at]! }))
  expect(gradeAt(seconds, Math.floor(altitudes.length / 2))).toBe(grade)
})
