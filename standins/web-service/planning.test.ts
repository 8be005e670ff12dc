/*
 * Sends planning requests to a web service through one shared `ask` and checks the answers, from
 * moving weeks of rides and refusing days to splitting series and listing time zones. Where the
 * effect on the calendar matters, a test changes it with one request and reads it back with
 * another, often as the short strings of `planned`. State carries over from step to step within a
 * test, so the order of the requests matters. Rides are deleted again at the end of the tests that
 * add them, because a later one expects an empty calendar.
 */
import { expect, test } from 'vitest'
import { RecurrenceTemplateType, RecurType, WeekDays } from '../../src/enums/calendar'
import { OpenType, RideType } from '../../src/enums/planning'
import { serviceForTests } from './test-client'

const { ask } = serviceForTests()

const activity = { duration: '00:01:30:00.000', name: 'Ride', racePriority: 0, workoutRecordId: null, updated: '2026-03-01T00:00:00Z' }
/**
 * `more` is spread last, so it can override the defaults, such as the name or the `racePriority`
 * of 0. Sending a known id again changes that activity.
 */
const plan = (id: string, date: string, more = {}) =>
  ask('PUT v3/plannedactivities', { ...activity, id, date: `2026-03-${date}T00:00:00.000Z`, ...more })

/** Lists the planned activities as "DD name", where DD is the day of March. */
async function planned() {
  const { body: stubs } = await ask('GET v3/plannedactivities')
  // The array of ids turns into a comma-separated list within the template string.
  const { body } = await ask(`GET v3/plannedactivities?ids=${stubs.map(({ id }: { id: string }) => id)}`)
  // Days have two digits, so sorting the strings also sorts by date, as long as all activities are
  // in the same month.
  return body.map(({ name, date }: { name: string; date: string }) => `${date.slice(8, 10)} ${name}`).sort()
}

test('weeks are pushed, pulled, moved, copied and cleared, and races keep their date', async () => {
  await plan('a', '02')
  await plan('b', '05')
  await plan('race', '07', { name: 'Race', racePriority: 3 })
  expect((await ask('GET v3/plannedactivities?ids=a')).body).toMatchObject([{ id: 'a', memberId: 1001, duration: '01:30:00.000' }])

  const weeks = async (how: string, body: object) => {
    expect((await ask(`PUT v1/calendarscheduling/${how}`, body)).status).toBe(200)
    return planned()
  }
  const second = '2026-03-02T00:00:00.000Z'
  expect(await weeks('push', { startDate: second, days: 7 })).toEqual(['07 Race', '09 Ride', '12 Ride'])
  expect(await weeks('pull', { startDate: '2026-03-09T00:00:00.000Z', days: 7 })).toEqual(['02 Ride', '05 Ride', '07 Race'])
  // Five days from 2 March reach to 6 March, so both rides are copied 14 days on, to the 16th and
  // 19th, but the race on the 7th isn't.
  const next = { oldDate: second, newDate: '2026-03-16T00:00:00.000Z', days: 5 }
  expect(await weeks('copy', next)).toEqual(['02 Ride', '05 Ride', '07 Race', '16 Ride', '19 Ride'])
  expect(await weeks('move', { ...next, newDate: '2026-03-23T00:00:00.000Z', days: 1 })).toEqual([
    '05 Ride',
    '07 Race',
    '16 Ride',
    '19 Ride',
    '23 Ride',
  ])
  // Clearing the calendar's days leaves a ride there that was completed.
  await plan('b', '05', { workoutRecordId: 'ride' })
  // Both ends of the range count: the ride on the 23th goes, and so does the race on the 7th,
  // which pushing and pulling had left alone.
  expect(await weeks('clear?startDate=2026-03-05T00:00:00.000Z&endDate=2026-03-23T00:00:00.000Z', {})).toEqual(['05 Ride'])
  await ask('DELETE v3/plannedactivities?id=b')
})

test('a day is sent as midnight in UTC, and the midnight of another zone is refused', async () => {
  // This is midnight of 2 March in a zone one hour ahead of UTC.
  const date = '2026-03-01T23:00:00.000Z'
  const series = { id: 's', startDate: '2026-03-02T00:00:00.000Z' }
  // Where a request has two dates, the other one is valid, so the refusal must come from the date
  // under test.
  const requests: [string, object][] = [
    ['PUT v3/plannedactivities', { ...activity, id: 'a', date }],
    ['POST v2/calendarrecurrences', { ...series, startDate: date }],
    ['POST v2/calendarrecurrences', { ...series, endDate: date }],
    ['PUT v1/calendarscheduling/push', { startDate: date, days: 7 }],
    [`PUT v1/calendarscheduling/clear?startDate=${series.startDate}&endDate=${date}`, {}],
  ]
  // The request is part of both compared objects so that a failure shows which one was accepted.
  for (const [request, body] of requests) expect({ request, status: (await ask(request, body)).status }).toEqual({ request, status: 400 })
})

test("a ride takes the name and duration of the type that it's changed to", async () => {
  const inside = { workoutId: 2102, name: 'Ride' }
  await plan('a', '02', inside)
  const become = async (rideType: RideType, isPreview = false) =>
    (await ask(`POST v3/plannedactivities/a/toggle/${rideType}`, isPreview)).body.activity
  expect(await become(RideType.GroupRide, true)).toMatchObject({ openType: OpenType.GroupRide, name: 'Group Ride' })
  // The preview answered with a group ride, but the stored activity still has its old workout and
  // name.
  expect((await ask('GET v3/plannedactivities?ids=a')).body).toMatchObject([inside])
  const outside = await become(RideType.GFOutdoor)
  expect(outside).toMatchObject({ openType: OpenType.None, workoutId: 2701 })
  expect(await become(RideType.GFIndoor)).toMatchObject({ openType: OpenType.None, workoutId: 2102 })
  await ask('DELETE v3/plannedactivities?id=a')
})

test('a catalogue plan is put on the calendar with its weeks and removed again, except for days off', async () => {
  const { body } = await ask('POST v2/plannedactivitygroups', { planId: 101, startingWeek: '2026-04-08T00:00:00.000Z', trainingDays: null })
  const [first] = body.activities
  // 8 April 2026 is a Wednesday. The first ride falls on the Tuesday before it, so the plan counts
  // from the Monday of that week.
  expect(first).toMatchObject({ workoutId: 385142, date: '2026-04-07T00:00:00.000Z', plannedActivityGroupId: expect.any(String) })
  expect(body.annotations.addedOrModified.map(({ typeId }: { typeId: number }) => typeId)).toEqual([9, 10, 10, 10, 10])

  // The day off joins the plan's group, so deleting the group would take it along if its type
  // weren't spared.
  const timeOff = { id: 'off', typeId: 4, title: 'Holiday', plannedActivityGroupId: first.plannedActivityGroupId }
  await ask('PUT v4/annotations', timeOff)
  await ask(`DELETE v2/plannedactivitygroups?groupId=${first.plannedActivityGroupId}`)
  expect(await planned()).toEqual([])
  // `toMatchObject` also compares the length of arrays, so this proves that the plan's own
  // annotations are gone.
  expect((await ask('GET v4/annotations')).body).toMatchObject([{ id: 'off' }])
})

test('a series is split at the day from which it changes, and removed days stay removed in both parts', async () => {
  const series = {
    id: 's',
    startDate: '2026-05-04T00:00:00.000Z',
    endDate: null,
    excludedIndices: [1, 4],
    recurEvery: 1,
    recurType: RecurType.Weekly,
    templateType: RecurrenceTemplateType.PlannedActivity,
    weekDays: WeekDays.Monday,
    dataTemplate: { date: '2026-05-04T00:00:00.000Z' },
  }
  await ask('POST v2/calendarrecurrences', series)
  const edited = { ...series, weekDays: WeekDays.Tuesday, dataTemplate: { date: '2026-05-19T00:00:00.000Z' } }
  const { body } = await ask('PUT v2/calendarrecurrences/thisandfuture?originalDate=2026-05-18T00:00:00.000Z', edited)
  expect(body.updatedRecurrence).toMatchObject({ id: 's', endDate: '2026-05-17T00:00:00.000Z', excludedIndices: [1, 4] })
  // Indices count from the start of a series. The Mondays from 4 May have 18 May at index 2, so
  // the removed index 4 becomes 4 - 2 = 2 in the new part, and index 1 lies before the split and
  // is dropped.
  expect(body.newRecurrence).toMatchObject({ startDate: '2026-05-19T00:00:00.000Z', excludedIndices: [2] })
  // If all days of the repeating activity are changed, from the first one on, nothing is left of the old one.
  expect((await ask('PUT v2/calendarrecurrences/thisandfuture', series)).body.updatedRecurrence).toBeUndefined()
})

test('time zones are listed with their offset', async () => {
  const { body } = await ask('GET v1/timezones')
  // Tokyo has no daylight saving time, so the expected offset holds on whichever day the test
  // runs.
  expect(body).toContainEqual({
    tzdbIdentifier: 'Asia/Tokyo',
    windowsId: 'Asia/Tokyo',
    displayName: '(UTC+09:00) Asia/Tokyo',
    baseUtcOffset: '09:00:00',
  })
})
