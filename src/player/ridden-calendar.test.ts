import { DateTime } from 'luxon'
import { runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { MessageType } from '../core/bus/message-type'
import { openTestContext } from '../domain/test-context'
import { RequestStatus } from '../enums/services'
import { CalendarRecurrenceStore } from '../planning/calendar-recurrence'
import type { PlannedActivity } from '../planning/planned-activity'
import { plannedRow, seriesRow } from '../planning/test-planning'
import { RiddenCalendar } from './ridden-calendar'

/**
 * A calendar with a planned activity on every Tuesday from 5 March on. The simulated web service accepts changes, unless `ride` is called
 * with "offline".
 */
async function open() {
  const { db, bus, members, signIn } = await openTestContext()
  runInAction(() => (members.todaysDate = DateTime.utc(2024, 3, 26)))
  await db.calendarRecurrences.save(seriesRow('series'))
  const state = { isOnline: true }
  const matched: (string | null)[][] = []
  const scheduling = {
    async updateActivityMatch(day: PlannedActivity, rideId: string | null) {
      if (!state.isOnline) return { status: RequestStatus.Error, data: day }
      matched.push([day.date.toISODate(), rideId])
      await db.plannedActivities.upsert({ ...day.edited, workoutRecordId: rideId })
      const { excludedIndices } = day.calendarRecurrence!
      await db.calendarRecurrences.update({ id: 'series', excludedIndices: [...excludedIndices, day.recurrenceIndex!] })
      return { status: RequestStatus.Pending }
    },
    async leaveSeries() {},
    removeRideAssociationByRideId: async () => ({
      status: RequestStatus.Error,
      data: db.plannedActivities.newObject(plannedRow('single')),
    }),
  }
  const series = new CalendarRecurrenceStore(db)
  const log = { logWithIndexing: (...lines: unknown[]) => expect(lines).toEqual([]) } as any
  const calendar = new RiddenCalendar(db, series, db.workoutRecords.repository as any, scheduling, log)
  await series.load()
  const days = series.plannedActivities.map(({ id }) => id)
  const ride = (id: string, march: number, plannedActivityIdToAssociate: string | undefined, more = {}) =>
    db.workoutRecords.upsert({
      id,
      memberId: 7,
      dateTime: DateTime.utc(2024, 3, march, 18),
      updated: DateTime.utc(2024, 3, march, 19),
      plannedActivityIdToAssociate,
      isSynchronized: true,
      isDeleted: false,
      ...more,
    })
  return { db, bus, signIn, state, matched, calendar, days, ride }
}

test('A ride completes its day of a series once the web service has the ride', async () => {
  const { db, bus, state, matched, calendar, days, ride } = await open()
  const [first, second, third, fourth] = days
  calendar.completeSeriesAfterSync(bus)
  const sync = async (name: string) => {
    await bus.publish({ type: MessageType.SyncAction, name, op: 'Completed' })
    await calendar.completeSeries()
  }
  const day = (await calendar.get(first!))!
  await calendar.associate(day, 'offline')
  await ride('offline', 5, first, { isSynchronized: false })
  await ride('early', 4, second)
  await ride('deleted', 19, third, { isDeleted: true })
  await ride('changed', 26, fourth)
  // The member has removed the link between the planned activity and that ride.
  await db.plannedActivities.upsert(plannedRow(fourth!, { date: DateTime.utc(2024, 3, 26) }))
  await sync('Post Ride')
  expect(matched).toEqual([])

  await ride('offline', 5, first)
  state.isOnline = false
  await sync('Full')
  expect({ matched, isRecurring: (await calendar.get(first!))!.isRecurring }).toEqual({ matched: [], isRecurring: true })
  state.isOnline = true
  await sync('Full')
  await sync('Full')
  expect({ matched, workoutRecordId: (await calendar.get(first!))!.workoutRecordId }).toEqual({
    matched: [['2024-03-05', 'offline']],
    workoutRecordId: 'offline',
  })
})

test("Rides of a member who has signed out meanwhile don't change the next member's calendar", async () => {
  const { signIn, matched, calendar, days, ride } = await open()
  await ride('first', 5, days[0])
  await ride('second', 12, days[1])
  const push = matched.push.bind(matched)
  matched.push = (match) => {
    signIn(8)
    return push(match)
  }
  await calendar.completeSeries()
  expect([...matched]).toEqual([['2024-03-05', 'first']])
})

test('Offline, a single activity is linked to its ride at once, and unlinked when the ride is discarded', async () => {
  const { db, calendar } = await open()
  await db.plannedActivities.save(plannedRow('single'))
  const single = (await calendar.get('single'))!
  await calendar.associate(single, 'ride')
  expect(single.workoutRecordId).toBe('ride')
  await calendar.removeRideAssociationByRideId('ride')
  expect(single.workoutRecordId).toBeNull()
})
