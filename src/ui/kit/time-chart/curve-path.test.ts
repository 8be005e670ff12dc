/*
 * Compares the SVG path texts of `CurvePath` with paths worked out by hand, then checks its cache
 * against fresh instances. The scales map 100 W to the top at 0 and 0 W to the bottom at 100, so
 * 10 W appears as 90.
 */
import { scaleLinear } from 'd3-scale'
import { expect, test } from 'vitest'
import type { ChartPoint } from './chart-options'
import { CurvePath } from './curve-path'

/**
 * Scales of a chart 20 pixels wide, with one pixel for each watt. The chart shows ten seconds, two pixels for each, unless `seconds` says
 * otherwise.
 */
const scales = (seconds = 10) => ({ x: scaleLinear([0, seconds * 1000], [0, 20]), y: scaleLinear([0, 100], [100, 0]) })
const line = { kind: 'line', groupWidth: 2 } as const
const at = (...values: (number | null)[]) => values.map((value, second): ChartPoint => [second * 1000, value])

// In the second row, seconds 0 and 1 share a group: their mean time gives x 0.5, and their mean of
// 15 W gives y 85. In the burst row, a group of four seconds splits into parts with means of 10
// and 90 W, both drawn at x 1.5.
test.each([
  ['Each second of a short ride is seen', line, 10, at(10, 20, 30), 'M0,90h0L2,80L4,70'],
  ['Of a long one, the mean of what falls into two pixels', line, 20, at(10, 20, 30, 50, 60), 'M0.5,85h0L2.5,60L4,40'],
  [
    'Where a pixel holds a burst, the burst keeps its height',
    { ...line, groupWidth: 4, burstTime: 2000 },
    20,
    at(10, 10, 90, 90, 10, 10, 10, 10),
    'M1.5,90h0L1.5,10L5.5,90',
  ],
  ['A gap breaks the curve, and a lone second is a dot', line, 10, at(10, null, 30, null, 50, 50), 'M0,90h0M4,70h0M8,50h0L10,50'],
  ['A second without a value leaves no gap where others are seen there', line, 20, at(10, null, 30, 30), 'M0.5,90h0L2.5,70'],
  [
    'A level has two points, and a step two more',
    { kind: 'line' },
    10,
    [...at(50, 50, 50, 50), [3000, 90], [4000, 90], [5000, 90]],
    'M0,50h0L6,50L6,10L10,10',
  ],
  ['A climb has two points', { kind: 'line' }, 10, at(10, 20, 30, 40, 40, 40), 'M0,90h0L6,60L10,60'],
  ['An area stands on its base', { kind: 'area' }, 10, at(50, 50, 50, null, 70, 70), 'M0,100L0,50L4,50L4,100ZM8,100L8,30L10,30L10,100Z'],
  ['Of what lies outside, only the next point is drawn', line, 2, at(10, 20, 30, 40, 50), 'M0,90h0L10,80L20,70L30,60'],
] as const)('%s', (_, look, seconds, points, path) => {
  expect(new CurvePath().draw({ ...look, points: points as readonly ChartPoint[] }, scales(seconds))).toBe(path)
})

test('A curve that grows, shrinks or changes its size equals one that is drawn from scratch', () => {
  for (const look of [line, { ...line, burstTime: 1000 }, { kind: 'line' }, { kind: 'area' }] as const) {
    const path = new CurvePath()
    const points: ChartPoint[] = []
    const expectSame = (seconds = 20) => {
      const series = { ...look, points }
      // `path` gets the same growing array each time and can reuse its work, while the copy goes
      // to a new instance that starts from nothing.
      expect(path.draw(series, scales(seconds))).toBe(new CurvePath().draw({ ...look, points: [...points] }, scales(seconds)))
    }
    expectSame()
    for (const point of at(10, 10, 12, null, null, 40, 41, 42, 42, 42, 10)) {
      points.push(point)
      expectSame()
    }
    expectSame(5)
    expectSame()
    // Fewer points than were already processed force a rebuild.
    points.length = 6
    expectSame()
    // Array and length stay the same here, so only the replaced last point reveals the change.
    points.splice(4, 2, [4000, 80], [5000, 90])
    expectSame()
  }
})
