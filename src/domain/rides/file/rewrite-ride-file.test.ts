import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { FileSystem } from '../../../core/files/file-system'
import { type Files, filesUnder } from '../../../platform/node/files'
import type { WorkoutInterval } from '../../workouts/workout-text'
import { RideStorage } from '../ride-storage'
import { type RiddenCourse, RideFileRewriter } from './rewrite-ride-file'
import { ActivityDataService, parseRideData, rideFileText } from './ride-file'
import { type RideSecond, TickStatus } from './ride-lines'
import { second } from './test-ride'

const interval = (start: number, end: number, name: string, isFake = false): WorkoutInterval => ({
  start,
  end,
  name,
  isTest: false,
  isFake,
})
const course: RiddenCourse = {
  workoutId: 12,
  intensity: 105,
  sparsePoints: [
    { seconds: 0, ftpPercent: 84 },
    { seconds: 120, ftpPercent: 59.85 },
  ],
  intervals: [interval(0, 120, 'Workout'), interval(0, 60, 'Fake', true), interval(60, 120, 'Push')],
}

function setUp(seconds: readonly RideSecond[], files: (folder: string) => Files = filesUnder) {
  const folder = mkdtempSync(join(tmpdir(), 'rewrite-'))
  const path = join(folder, 'WorkoutRecords', 'ride.txt')
  mkdirSync(join(folder, 'WorkoutRecords'))
  writeFileSync(path, rideFileText({ sparseCourseData: [...course.sparsePoints], workoutData: [...seconds], intervalData: [] }))
  const lines: string[] = []
  const log = { logWithoutIndexing: () => {}, logWithIndexing: (line: string) => void lines.push(line) }
  const system = new FileSystem(files(folder))
  const connection = { transaction: (work: () => Promise<void>) => work() }
  const storage = new RideStorage({ connection, on: () => {} } as any, {} as any, system, { isWindows: false })
  const rewriter = new RideFileRewriter({ makeTaggedLogger: () => log } as any, new ActivityDataService(system), storage)
  return { rewriter, lines, read: () => readFileSync(path, 'utf8'), names: () => readdirSync(join(folder, 'WorkoutRecords')) }
}

const steady = (length: number, power: number) => Array.from({ length }, (_, tick) => second(tick, { power, targetPower: power }))

test('rewriting the file of a ride with a rewind and a pause keeps each second once and adds the figures of the intervals', async () => {
  const pause = second(99, { status: TickStatus.Paused, power: 900, cadence: null, targetPower: null })
  const { rewriter, read, names } = setUp([...steady(100, 300), ...steady(121, 200).slice(50, 100), pause, ...steady(121, 200).slice(100)])
  const rewritten = await rewriter.rewriteRideFile('ride', course, 250)
  expect(parseRideData(read())).toEqual(rewritten)
  const ticks = steady(121, 200).map((second) => second.ticks)
  expect(rewritten.workoutData.map((second) => second.ticks)).toEqual(ticks.toSpliced(100, 0, 99))
  expect(rewritten.sparseCourseData.map(({ ftpPercent }) => ftpPercent)).toEqual([80, 57])
  expect(rewritten.intervalData.map(({ name, averagePower }) => [name, averagePower])).toEqual([
    ['Workout', 241],
    ['Push', 200],
  ])
  expect(rewritten.intervalData[1]).toMatchObject({ kilojoules: 12, averageCadence: 90, averageHeartRate: 0, averageTargetPower: 200 })
  expect(names()).toEqual(['ride.txt'])

  const before = read()
  await rewriter.rewriteRideFile('ride', { ...course, intensity: 100, sparsePoints: rewritten.sparseCourseData }, 250)
  expect(read()).toBe(before)
})

test('a ride that is longer than its course has figures for its whole length', async () => {
  const { rewriter } = setUp(steady(181, 200))
  const longer = { ...course, intervals: [interval(0, 180, 'Workout')] }
  expect((await rewriter.rewriteRideFile('ride', longer, 250)).intervalData[0]).toMatchObject({ kilojoules: 36, averagePower: 200 })
})

test.each<[string, Partial<RiddenCourse>, string, ((folder: string) => Files)?]>([
  [
    'the course has fillers only',
    { intervals: [interval(0, 120, 'Fake', true)] },
    'Course has no real intervals; cannot summarize ride ride (workoutId 12).',
  ],
  [
    'the disk is full',
    {},
    'ENOSPC',
    (folder) => ({ ...filesUnder(folder), write: async () => Promise.reject(new Error('ENOSPC: no space left on device')) }),
  ],
])("when %s, the file isn't changed", async (_, changes, message, files) => {
  const { rewriter, read, names, lines } = setUp(steady(10, 200), files)
  const before = read()
  await expect(rewriter.rewriteRideFile('ride', { ...course, ...changes }, 250)).rejects.toThrow(message)
  expect({ read: read(), names: names() }).toEqual({ read: before, names: ['ride.txt'] })
  expect(lines).toEqual(files ? [expect.stringContaining('Error rewriting ride file. Error ENOSPC')] : [])
  await expect(rewriter.rewriteRideFile('missing', course, 250)).rejects.toThrow("WorkoutRecords/missing.txt holds no ride: it's missing")
})
