/*
 * Checks how time added to an interval moves the power curve, intervals, trainer modes and texts,
 * and how gaps between intervals are filled. Most cases share one extension of 60 seconds at
 * second 300, with `undo` or `applied` switched on where needed. Courses are written as short
 * strings that `points` parses.
 */
import { expect, test } from 'vitest'
import {
  applyExtendIntervalToCourse,
  applyExtendIntervalToIntervals,
  fillIntervalGaps,
  shiftTrainerModesByExtendInterval,
  shiftWorkoutTextsByExtendInterval,
} from './course'

/**
 * In "300,50 300,100" two points share second 300, which makes the target jump from 50 to 100
 * percent there.
 */
const points = (text: string) =>
  text.split(' ').map((point) => {
    const [seconds, ftpPercent] = point.split(',').map(Number) as [number, number]
    return { seconds, ftpPercent }
  })
const interval = (start: number, end: number, name = 'A') => ({ start, end, name, isTest: false })
const extension = { start: 300, duration: 60, applied: false, undo: false }

// In the first case the point before second 300 has the same power, so shifting is enough. The
// other two need two extra points to hold the power for 60 seconds.
test.each([
  ['a flat stretch goes on', '0,50 300,50 300,100 600,100', '0,50 360,50 360,100 660,100'],
  ['the end of a slope is held', '0,50 300,80 300,60 600,60', '0,50 300,80 300,80 360,80 360,60 660,60'],
  ['the first point is held', '300,50 600,50', '300,50 300,50 360,50 660,50'],
])('when time is added, %s, and taking it back gives the old course', (_, before, after) => {
  const extended = applyExtendIntervalToCourse(points(before), extension)
  expect(extended).toEqual(points(after))
  expect(applyExtendIntervalToCourse(extended, { ...extension, undo: true })).toEqual(points(before))
})

test('everything after the added time is shifted by its length', () => {
  const intervals = [interval(0, 299), interval(200, 300), interval(300, 600)].map((one) => ({ ...one, isFake: false }))
  const moved = applyExtendIntervalToIntervals(intervals, extension)
  // Second 299 stays and 300 moves, so an interval that ends exactly at 300 grows and the next one
  // starts at its new end.
  expect(moved.map(({ start, end }) => [start, end])).toEqual([
    [0, 299],
    [200, 360],
    [360, 660],
  ])
  expect(applyExtendIntervalToIntervals(intervals, { ...extension, applied: true })).toBe(intervals)
  const modes = [299, 300].map((tick) => ({ tick, type: 1 as const, ergModeData: null, standardModeData: null }))
  expect(shiftTrainerModesByExtendInterval(modes, extension).map(({ tick }) => tick)).toEqual([299, 360])
  const texts = [{ startTicks: 400, durationTicks: 8, text: 'Go', rampTestCooldownOffset: null }]
  expect(shiftWorkoutTextsByExtendInterval(texts, { ...extension, undo: true })[0]?.startTicks).toBe(340)
})

test('gaps between intervals are filled up to the end of the course', () => {
  const course = points('0,50 900,50')
  // The interval over the whole workout doesn't count as cover, or there would be no gaps. A
  // 100-200 lies within A 60-400, so the next gap starts at 400, not 200.
  const filled = fillIntervalGaps([interval(500, 600, 'B'), interval(0, 900, 'Workout'), interval(60, 400), interval(100, 200)], course)
  expect(filled.map(({ name, start, end, isFake }) => `${name} ${start}-${end}${isFake ? '*' : ''}`)).toEqual([
    'Workout 0-900',
    'Fake 0-60*',
    'A 60-400',
    'A 100-200',
    'Fake 400-500*',
    'B 500-600',
    'Fake 600-900*',
  ])
  // Without points the course has no end, and the given interval is dropped too.
  expect(fillIntervalGaps([interval(0, 9)], [])).toEqual([])
})
