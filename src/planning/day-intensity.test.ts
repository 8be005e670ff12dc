/*
 * Checks the weekday pattern of training plans, the labels and advice that go with an intensity,
 * and how a plan's style is looked up.
 */
import { expect, test } from 'vitest'
import { openTestContext } from '../domain/test-context'
import type { DayOfWeek } from '../enums/calendar'
import { DayIntensity, OpenType } from '../enums/planning'
import { dayIntensityLabel, defaultDayIntensity, openRideDescription, planStyle } from './day-intensity'

const days = [0, 1, 2, 3, 4, 5, 6] as DayOfWeek[]

// Each list holds the labels for days 0 to 6. Day 0 has no intensity in a plan and so an empty
// label, but `isEasy` is decided first and makes even that day an easy ride.
test.each<[string, Parameters<typeof defaultDayIntensity>[1], string[]]>([
  ['a plan', {}, ['', 'Hard Intervals', 'Easy Ride', 'Hard Intervals', 'Easy Ride', 'Hard Intervals', 'Endurance']],
  ['a masters plan', { isMasters: true }, ['', 'Hard Intervals', 'Easy Ride', 'Endurance', 'Easy Ride', 'Hard Intervals', 'Endurance']],
  [
    'a polarized plan outside',
    { isPolarized: true, isOpenRide: true },
    ['', 'Hard Ride', 'Endurance', 'Endurance', 'Hard Ride', 'Endurance', 'Endurance'],
  ],
  ['a week of recovery', { isEasy: true, isOpenRide: true }, days.map(() => 'Easy Ride')],
])('Intensities of the days in %s', (_, plan, labels) => {
  expect(days.map((day) => dayIntensityLabel(defaultDayIntensity(day, plan), plan))).toEqual(labels)
})

test('the label of a hard day depends on whether it has a workout, and on whether the week is for recovery', () => {
  const label = (others: object) => dayIntensityLabel(DayIntensity.HardIntervals, others)
  // `isEasy` changes the label only together with `isOpenRide`, so the last case stays 'Hard
  // Intervals'.
  expect([label({}), label({ isOpenRide: true }), label({ isOpenRide: true, isEasy: true }), label({ isEasy: true })]).toEqual([
    'Hard Intervals',
    'Hard Ride',
    'Easy Ride',
    'Hard Intervals',
  ])
  expect(openRideDescription(OpenType.GroupRide, DayIntensity.HardIntervals)).toMatch(/^Go hard during today’s group ride/)
  expect(openRideDescription(OpenType.SoloRide, DayIntensity.Endurance)).toMatch(/all about endurance/)
  // Races have no advice, and neither does a day without an intensity.
  expect(openRideDescription(OpenType.ZwiftRace, DayIntensity.HardRide)).toBe('')
  expect(openRideDescription(OpenType.SoloRide, null)).toBe('')
})

test('the catalogue tells which plans are for masters', async () => {
  const { db } = await openTestContext()
  await db.planCategories.upsert({ id: 5, name: 'Masters', isMasters: true })
  await db.plans.upsert({ id: 3, categoryId: 5, name: 'Base I' })
  // Plan 3 gets its answer from its category, and 252 from the fixed list without a query. This
  // test stores nothing for 99, which counts as neither.
  const styles = [await planStyle(db, 3), await planStyle(db, 252), await planStyle(db, 99)]
  expect(styles.map(({ isMasters, isPolarized }) => [isMasters, isPolarized])).toEqual([
    [true, false],
    [false, true],
    [false, false],
  ])
})
