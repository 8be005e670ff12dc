import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { openTestContext } from '../test-context'
import { RideUpdates } from './ride-updates'
import { WorkoutRecordStore } from './workout-record-store'

const accepted = DateTime.utc(2024, 3, 5, 10, 0, 5)

test.each([
  ["doesn't count as newer than edits from other computers", accepted.minus({ days: 1 }), []],
  ['is sent once more if an upload of the ride has undone it meanwhile', accepted.plus({ seconds: 1 }), [['a']]],
])('a correction that the web service has accepted %s', async (_, updated, sent) => {
  const { db } = await openTestContext()
  await db.workoutRecords.upsert({ id: 'a', memberId: 7, notes: 'Before', isSynchronized: true, updated })
  const resyncRide = vi.fn(async () => true)
  const updates = new RideUpdates(new WorkoutRecordStore(db, {} as any), {} as any, {} as any, { resyncRide })
  await updates.keepCorrection('a', { notes: 'Mine' }, accepted)
  const [ride] = await db.workoutRecords.toArrayAsync()
  expect(ride?.row).toMatchObject({ notes: 'Mine', isSynchronized: !sent.length, updated: accepted.minus({ seconds: 1 }) })
  expect(resyncRide.mock.calls).toEqual(sent)
})
