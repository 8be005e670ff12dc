import { DateTime } from 'luxon'
import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { EntityChangeManager } from '../db/changes'
import { createTestDatabase } from '../db/test-database'
import { Locale } from '../enums/member'
import { AppDbContext } from '../planning/context'
import { acceptedFtpSourceForTestWorkout, FtpChangeSource, isFtpTestWorkout } from './ftp'

test('the result of a test workout has the source that belongs to the test', () => {
  const ids = [385142, 1271, 1270, 774, null]
  expect(ids.map(isFtpTestWorkout)).toEqual([true, true, true, false, false])
  expect(ids.map(acceptedFtpSourceForTestWorkout)).toEqual([
    FtpChangeSource.AcceptedRampTestResult,
    FtpChangeSource.Accepted8MinTestResult,
    FtpChangeSource.Accepted20MinTestResult,
    null,
    null,
  ])
})

test('each FTP of an observed list tells its change from the one before', async () => {
  const changes = new EntityChangeManager(new MessageBus(), console.error)
  const members = { current: { id: 7, locale: null } }
  const db = new AppDbContext(await createTestDatabase(), members, changes, {} as any, { selectedLanguage: Locale.English })
  db.setIsManagedByScopedContainer()
  const values = [300, 200, 290, 201.5]
  const days = [3, 1, 4, 2]
  await db.fitnessThresholds.saveBatch(
    values.map((value, at) => ({ id: at, memberId: 7, source: 1, value, updated: DateTime.utc(2024, 5, days[at]!) })),
  )
  const thresholds = await db.fitnessThresholds.orderBy('updated').toArrayAsync()
  expect(thresholds.map(({ value, percentChange }) => [value, percentChange])).toEqual([
    [200, null],
    [201.5, 0.8],
    [300, 48.9],
    [290, -3.3],
  ])

  // When the oldest FTP value becomes the latest, its change in percent is computed anew, and observers hear of it.
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(thresholds[0]!.percentChange))
  await db.fitnessThresholds.update({ id: thresholds[0]!.id, updated: DateTime.utc(2024, 5, 5) })
  await vi.waitFor(() => expect(seen).toEqual([null, -31]))
  stop()
  db.dispose()
})
