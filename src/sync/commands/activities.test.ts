import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serviceForTests } from '../../../standins/web-service/test-client'
import type { WebActivity } from '../../api/endpoints/activities'
import { SyncEndpoint } from '../../api/endpoints/sync-endpoint'
import { ActivityDataService } from '../../domain/rides/file/ride-file'
import { rideFilePath } from '../../domain/workouts/file-paths'
import { ActivityType, StressEstimateType } from '../../enums/activity'
import { deskForTests } from '../test-desk'
import { activities } from './activities'
import { SyncCommand } from './sync-command'

const { running } = serviceForTests()
const { sync, sql, change, folder, startRun } = deskForTests(running)

const activity = (id: string, type: ActivityType, others: object = {}): WebActivity => ({
  id,
  type,
  dateTime: '2026-03-01T07:00:00Z',
  duration: 3600,
  activeDuration: 3500,
  stressEstimateType: StressEstimateType.Uir,
  stressEstimateValue: 4,
  updated: '2026-03-01T09:00:00Z',
  ftp: 200,
  originalFtp: 200,
  clientSupportLevel: 107,
  useInTssScore: true,
  intervals: [{ startTick: 0, endTick: 3, title: 'Lap 1', isCustom: false }],
  data: { workoutDataPoints: points(3), workoutFilePoints: [], extendIntervals: [] },
  ...others,
})
const points = (count: number) => Array.from({ length: count }, (_, t) => ({ t, w: 200, h: 120, c: 90, s: 30, d: t }))

/** Synchronises activities with a fake web service that has only those in `models`. */
const take = (...models: WebActivity[]) =>
  sync((context) => {
    const endpoint = new SyncEndpoint(context.httpClient, { path: 'v1/activities' })
    const answer = async () => ({ models: models.map((model) => structuredClone(model)), refused: [] })
    return new SyncCommand(context, { ...activities, endpoint: () => Object.assign(endpoint, { getStubs: answer, getBatch: answer }) })
  })

const rowsOf = async (id: string) => {
  const tables = ['Activity', 'CyclingActivity', 'RunningActivity']
  const found = await Promise.all(tables.map((table) => sql(`SELECT 1 FROM ${table} WHERE id = ?`, id)))
  return [...tables.filter((_, at) => found[at]!.length), ...(existsSync(join(folder(), rideFilePath(id))) ? ['file'] : [])]
}

test('activities of each sport get their rows, and rides and runs a file with their seconds', async () => {
  await take(
    activity('swim', ActivityType.Swimming, { data: { workoutDataPoints: null } }),
    activity('run', ActivityType.Running, { data: { workoutDataPoints: points(2000) } }),
    activity('ride', ActivityType.Cycling),
    activity('long-ride', ActivityType.Cycling, { data: { workoutDataPoints: points(1501) } }),
  )
  expect(Object.fromEntries(await Promise.all(['swim', 'run', 'ride', 'long-ride'].map(async (id) => [id, await rowsOf(id)])))).toEqual({
    swim: ['Activity'],
    run: ['Activity', 'RunningActivity', 'file'],
    ride: ['Activity', 'CyclingActivity', 'file'],
    'long-ride': ['Activity'],
  })
  expect(await sql("SELECT duration, stressType, stressValue FROM Activity WHERE id = 'swim'")).toEqual([
    { duration: 3_600_000, stressType: StressEstimateType.Uir, stressValue: 4 },
  ])
  const { workoutData, intervalData } = await (await startRun()).container.get(ActivityDataService).readData('run')
  expect([workoutData.length, workoutData[1], intervalData[0]]).toMatchObject([
    2000,
    { power: 200, heartRate: 120 },
    { name: 'Lap 1', end: 3 },
  ])
})

test('a run whose file could not be written is shown without it, and fetched again', async () => {
  for (const name of ['blocked.txt', '.blocked.bak/full']) mkdirSync(join(folder(), 'WorkoutRecords', name), { recursive: true })
  const run = activity('blocked', ActivityType.Running)
  expect(await take(run)).toEqual([expect.stringContaining('Critical error processing activity blocked')])
  expect(await rowsOf('blocked')).toContain('Activity')
  expect(await take(run)).toHaveLength(1)
})

test('rides change only through their own table, even if the service has a newer activity, or none', async () => {
  await take(activity('ride', ActivityType.Cycling))
  await change('DELETE FROM Activity')
  await change(
    `INSERT INTO WorkoutRecord (id, memberId, activityType, duration, updated, isSynchronized, isStable)
     SELECT value, 1001, 1, 0, 0, 1, 1 FROM json_each('["ride", "gone"]')`,
  )
  const file = join(folder(), rideFilePath('ride'))
  writeFileSync(file, 'of the old row')
  await take(activity('ride', ActivityType.Cycling))
  expect(await sql('SELECT id, duration FROM Activity ORDER BY id')).toEqual([
    { id: 'gone', duration: 0 },
    { id: 'ride', duration: 0 },
  ])
  expect(readFileSync(file, 'utf8')).toBe('of the old row')
})
