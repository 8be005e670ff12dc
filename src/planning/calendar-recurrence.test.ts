/*
 * Tests how a stored series turns into planned activities, one for each of its days. Each test
 * saves series to a test database, loads a store from it and reads the computed days, which aren't
 * stored themselves. The tests cover stable ids, values from the template, missing fields, and
 * data that depends on pushes or on the member's role.
 */
import { DateTime, Duration } from 'luxon'
import { autorun, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import type { CalendarRecurrenceRow } from '../db/tables/planning'
import { openTestContext } from '../domain/test-context'
import { workoutRow } from '../domain/workouts/test-workouts'
import { ActivityMetricType, ActivityType } from '../enums/activity'
import { RecurType, WeekDays } from '../enums/calendar'
import { MemberRole } from '../enums/member'
import { ExternalService } from '../enums/services'
import { CalendarRecurrenceStore } from './calendar-recurrence'
import type { PlannedActivity } from './planned-activity'
import { seriesRow } from './test-planning'

async function open(...series: CalendarRecurrenceRow[]) {
  const context = await openTestContext()
  // A series has no days while today's date is unknown, so the date is set before a test reads
  // any.
  runInAction(() => (context.members.todaysDate = DateTime.utc(2024, 3, 6)))
  await context.db.calendarRecurrences.saveBatch(series)
  const store = new CalendarRecurrenceStore(context.db)
  await store.load()
  return { ...context, store }
}
const dayAndId = ({ date, id }: PlannedActivity): [string | null, string] => [date.toISODate(), id]

test('the days of a series follow its changes and keep their ids', async () => {
  const { store } = await open(seriesRow('a', { occurrences: 3 }), seriesRow('b', { recurType: RecurType.NoRepeat }))
  const seen: ReturnType<typeof dayAndId>[][] = []
  // The autorun runs once at once, which fills `seen[0]`, and again whenever the computed days
  // change.
  const stop = autorun(() => seen.push(store.plannedActivities.map(dayAndId)))
  const [first, second, third, other] = seen[0]!
  expect([first![0], second![0], third![0], other![0]]).toEqual(['2024-03-05', '2024-03-12', '2024-03-19', '2024-03-05'])
  // The first day of each series is 5 March, yet their ids differ, because an id is made from the
  // series' id and the day's index.
  expect(new Set(seen[0]!.map(([, id]) => id)).size).toBe(4)

  const series = store.get('a')!
  series.assign({ excludedIndices: [1], weekDays: WeekDays.Wednesday })
  await store.save(series)
  // Index 0 stays on the start date, index 1 is excluded, and index 2 moves from 19 to 13 March
  // with its old id.
  expect(seen.at(-1)).toEqual([first, ['2024-03-13', third![1]], other])
  await store.remove('a')
  expect(seen.at(-1)).toEqual([other])
  stop()
})

test('each day of a series has the values of its template', async () => {
  // This template uses the web service's other spelling, `TimeOfDate`, and a duration in seconds.
  // The notes look like an ISO duration but must stay text, and the 0 must become null.
  const template = {
    MemberId: 7,
    Name: 'Before work',
    Notes: 'P90D',
    TimeOfDate: Duration.fromObject({ hours: 6, minutes: 30 }),
    Duration: 5400,
    WorkoutId: 1,
    OriginalWorkoutId: 0,
  }
  const { db, members, store } = await open(
    seriesRow('a', { dataTemplate: template, startDate: DateTime.utc(2024, 3, 26) }),
    seriesRow('b', { dataTemplate: { TimeOfDay: '18:15:00', Duration: '00:45:00' }, occurrences: 1 }),
  )
  runInAction(() => (members.timezoneId = 'Europe/Berlin'))
  await db.workouts.save(workoutRow(1))
  const days = store.plannedActivities
  // Summer time begins on 31 March.
  expect(days.slice(0, 2).map(({ renderDate }) => renderDate.toISO())).toEqual([
    '2024-03-26T06:30:00.000+01:00',
    '2024-04-02T06:30:00.000+02:00',
  ])
  // The days are listed series by series, so the last one belongs to 'b', whose times are stored
  // as text.
  expect(days.at(-1)?.renderDate.toFormat('HH:mm')).toBe('18:15')
  expect(days.at(-1)?.duration.as('minutes')).toBe(45)
  await days[0]!.load('workout')
  expect(days[0]).toMatchObject({
    name: 'Before work',
    notes: 'P90D',
    workout: { name: 'W1' },
    originalWorkoutId: null,
    recurrenceId: 'a',
    recurrenceIndex: 0,
  })
  expect(days[0]!.displayDuration.as('minutes')).toBe(90)
})

test('a series may come without a template and without excluded days', async () => {
  // The types forbid these nulls, but the getters replace them with an empty template and an empty
  // list.
  const { store } = await open(seriesRow('a', { dataTemplate: null!, excludedIndices: null!, recurType: RecurType.Custom }))
  expect(store.get('a')).toMatchObject({ isCustom: true, timeOfDay: null, metrics: null })
  expect(store.plannedActivities).toMatchObject([{ name: '', type: ActivityType.Cycling, memberId: 7, totalWorkingSets: 0 }])
})

test('each day of a series has its working sets, and knows whether an outside service has it', async () => {
  // Key 12 belongs to none of the four regions, so its 9 must not count: the total is 3 + 2 = 5.
  const Metrics = { [ActivityMetricType.WorkingSetsCore]: 3, [ActivityMetricType.WorkingSetsLowerBody]: 2, 12: 9 }
  const dataTemplate = { Type: ActivityType.StrengthTraining, Metrics }
  const { db, members, store } = await open(seriesRow('a', { dataTemplate, occurrences: 2 }))
  const push = { providerType: ExternalService.Garmin, scheduledDate: DateTime.utc(2024, 3, 12), syncSuccess: true }
  await db.externalWorkoutSyncRecords.upsert({
    id: 1,
    calendarRecurrenceId: 'a',
    workoutId: 1,
    updated: DateTime.utc(),
    memberId: 7,
    ...push,
  })
  await store.get('a')!.load('pushes')
  // The push is scheduled for 12 March, the second day, so the first day must not count as pushed.
  expect(store.plannedActivities.map((day) => day.wasPushedToProvider(ExternalService.Garmin))).toEqual([false, true])

  const sets = () => store.plannedActivities.map(({ workingSets, totalWorkingSets }) => [workingSets, totalWorkingSets])[0]
  // Without the role for all activity types, the sets stay hidden and the total is 0, although the
  // template has numbers.
  expect(sets()).toEqual([null, 0])
  const hasRole = (role: MemberRole) => role === MemberRole.AppAllActivityTypes
  runInAction(() => (members.current = { id: 7, locale: null, hasRole }))
  expect(sets()).toEqual([{ core: 3, full: 0, lower: 2, upper: 0 }, 5])
})
