import { DateTime, Duration } from 'luxon'
import { expect, test, vi } from 'vitest'
import { ActivityType } from '../../../enums/activity'
import { openTestContext } from '../../test-context'
import { AspectRatio } from '../../workouts/file-paths'
import { second } from '../file/test-ride'
import { RideUpdates } from '../ride-updates'
import { WorkoutRecordStore } from '../workout-record-store'
import { activityImageUrl, RideImages } from './images'
import { activityChartPaths, generateSvg, rideChartPaths, workoutProfilePoints } from './ride-svg'

const size = { width: 100, height: 40 }
const course = [
  { seconds: 0, ftpPercent: 50 },
  { seconds: 600, ftpPercent: 100 },
  { seconds: 1200, ftpPercent: 0 },
]

test("the line for FTP is in the middle of a workout's picture", () => {
  expect(workoutProfilePoints(course, size)).toBe('0,30 50,20')
  expect(workoutProfilePoints([], size)).toBe('')
})

test('the lines of a ride are averaged for each pixel and interrupted where nothing was measured', () => {
  const samples = Array.from({ length: 25 }, (_, tick) => second(tick, { power: tick < 12 ? 100 : tick < 14 ? null : 300, heartRate: 0 }))
  const { power, heartRate, targetPower } = rideChartPaths(samples, size, 200, 200)
  expect(power).toBe('M0 30 L0.5 30 L5.5 30 M7 10 L12 10')
  expect(heartRate).toBe('')
  expect(targetPower).toBe('M0 25 L0.5 25 L5.5 25 L10.5 25')
  expect(rideChartPaths(samples, size, 0, 200).power).toBe('')
})

test('a ride that ended early fills only its part of the picture', () => {
  const samples = Array.from({ length: 601 }, (_, tick) => second(tick, { power: 100 }))
  for (const [duration, end] of [
    [600, 49],
    [2400, 25],
  ]) {
    const places = generateSvg(course, samples, 200, size, duration).match(/(?<=[ML])[\d.]+(?= )/g)!
    expect(Math.round(Math.max(...places.map(Number)))).toBe(end)
  }
})

test('for a swim, a speed above average is drawn above the middle', () => {
  const samples = Array.from({ length: 21 }, (_, tick) => second(tick, { speed: tick < 11 ? 2 : 1, power: null, heartRate: 100 }))
  const y = (type: ActivityType) =>
    activityChartPaths(samples, size, 100, type)
      .speed.split(' ')
      .map((number) => Math.round(Number(number.replace('L', ''))))
  expect(y(ActivityType.Swimming)).toEqual([0, 14, 10, 14, 20, 27])
  expect(y(ActivityType.Running)).toEqual([0, 14, 10, 14, 20, 27])
})

test('the address of a picture changes when the activity changes', () => {
  const address = (updated: string) => activityImageUrl('map', { id: 'a', updated }, 'https://web.test', AspectRatio.WideScreen)
  expect(address('2024-03-05')).toMatch(/^https:\/\/web\.test\/app\/assets\/images\/activities\/a\/map\.png\?s=448x192&z=[\da-f]{8}$/)
  expect(address('2024-03-06')).not.toBe(address('2024-03-05'))
  expect(activityImageUrl('chart', { id: null, updated: '' }, '')).toBeNull()
})

test('new pictures are drawn only if they would look different, and keep changes that arrive meanwhile', async () => {
  const { db } = await openTestContext()
  const ahead = DateTime.utc(2099, 3, 5)
  const row = { id: 'a', memberId: 7, ftp: 200, activeDuration: Duration.fromMillis(9000), isSynchronized: true, updated: ahead }
  await db.workoutRecords.upsert(row)
  const [ride] = await db.workoutRecords.toArrayAsync()
  // While the pictures are drawn, the web service's answer to an upload arrives and changes the ride.
  const files = {
    write: vi.fn(async (_path: string, _data: unknown) => void (await db.workoutRecords.update({ id: 'a', notes: 'From the service' }))),
  }
  const data = { sparseCourseData: course, workoutData: [second(0), second(9)] }
  const readData = vi.fn(async () => data)
  const store = new WorkoutRecordStore(db, {} as any)
  const updates = new RideUpdates(store, { readData } as any, new RideImages(files), { resyncRide: vi.fn(async () => true) })

  await updates.updateWorkoutRecordAndImages('a', { notes: 'Fine', ftp: 200 })
  expect({ readDataCallsCount: readData.mock.calls.length, notes: ride?.notes }).toEqual({ readDataCallsCount: 0, notes: 'Fine' })
  await updates.updateWorkoutRecordAndImages('a', { ftp: 250 })
  expect(files.write.mock.calls).toEqual([
    ['WorkoutRecords/a-21x9.svg', generateSvg(course, data.workoutData, 250, { width: 448, height: 192 }, 9)],
    ['WorkoutRecords/a-3x2.svg', generateSvg(course, data.workoutData, 250, { width: 381, height: 254 }, 9)],
  ])
  expect({ isValid: ride?.imagesLastGenerated?.isValid, ftp: ride?.ftp, notes: ride?.notes }).toEqual({
    isValid: true,
    ftp: 250,
    notes: 'From the service',
  })
  readData.mockResolvedValue({ sparseCourseData: [], workoutData: [] })
  await updates.updateWorkoutRecordAndImages('a', { imagesLastGenerated: null })
  expect({ writeCallsCount: files.write.mock.calls.length, imagesLastGenerated: ride?.imagesLastGenerated }).toEqual({
    writeCallsCount: 2,
    imagesLastGenerated: null,
  })

  await updates.updateWorkoutRecordAndImages('a', { notes: 'Again' }, true)
  expect({ isSynchronized: ride?.isSynchronized, year: ride?.updated.year }).toEqual({ isSynchronized: false, year: 2099 })
})
