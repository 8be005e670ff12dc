import { DateTime, Duration } from 'luxon'
import { autorun, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import type { PlannedActivityRow } from '../db/tables/planning'
import { openTestContext } from '../domain/test-context'
import { workoutRow } from '../domain/workouts/test-workouts'
import { ActivityType, StressEstimateType, WorkoutType } from '../enums/activity'
import { OpenType, PlannedActivityStatus } from '../enums/planning'
import { ExternalService } from '../enums/services'
import type { PlannedActivity } from './planned-activity'
import { plannedRow } from './test-planning'

const minutes = (count: number) => Duration.fromObject({ minutes: count })
const swim = { type: ActivityType.Swimming, duration: minutes(0) }
const rated = (value: number) => ({ stressEstimateType: StressEstimateType.Uir, stressEstimateValue: value })
const done = (value: number, type = StressEstimateType.Tss) => ({
  isManualComplete: true,
  actualStressEstimateType: type,
  actualStressEstimateValue: value,
})

test.each<[string, Partial<PlannedActivityRow>, Partial<PlannedActivity>]>([
  ['a planned TSS', {}, { tss: 60, intensityFactor: null, potentialTss: null }],
  ['a planned rating of effort', rated(5), { tss: 56, intensityFactor: 0.75 }],
  ['a rating for a whole day', { ...rated(5), duration: minutes(900) }, { tss: 460 }],
  ['an invalid rating', rated(0), { tss: 0, intensityFactor: null, intensity: 0 }],
  ['a ride without a workout', { ...rated(5), openType: OpenType.GroupRide }, { tss: 56, intensityFactor: null }],
  ['a higher TSS than planned', done(90), { tss: 90, potentialTss: 60, intensity: 90 }],
  ['a harder effort than planned', { ...done(7, StressEstimateType.Uir), actualDuration: minutes(30) }, { tss: 36, intensityFactor: 0.85 }],
  [
    'an effort that is no longer marked as done',
    { ...done(7, StressEstimateType.Uir), ...rated(5), isManualComplete: false },
    { tss: 56, intensityFactor: 0.75 },
  ],
  ['a completed activity without a logged TSS', done(0), { tss: 60, actualTss: 0 }],
])('load and intensity of an activity: %s', async (_, row, expected) => {
  const { db } = await openTestContext()
  expect(db.plannedActivities.newObject(plannedRow('a', row))).toMatchObject(expected)
})

test('observers see when the workout of an activity is replaced', async () => {
  const { db } = await openTestContext()
  await db.workouts.saveBatch([workoutRow(1), workoutRow(2, { tss: 90 })])
  await db.plannedActivities.save(plannedRow('a', { workoutId: 1 }))
  const activity = (await db.plannedActivities.get('a'))!
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(activity.workout?.name))
  await vi.waitFor(() => expect(seen.at(-1)).toBe('W1'))
  await db.plannedActivities.update({ id: 'a', workoutId: 2 })
  await vi.waitFor(() => expect(seen.at(-1)).toBe('W2'))
  stop()
})

test.each<[string, Partial<PlannedActivityRow>, number]>([
  ['as planned', { actualDuration: minutes(50) }, 60],
  ['as done', { isManualComplete: true, actualDuration: minutes(0) }, 0],
  ['that of a swim by its distance', { ...swim, distance: 1000 }, 20],
  ['that of a swim by the distance that was swum', { ...swim, distance: 1000, isManualComplete: true, actualDistance: 1500 }, 30],
  ['that of a swim that was timed', { ...swim, distance: 1000, isManualComplete: true, actualDuration: minutes(25) }, 25],
  ['that of a swim without a distance', swim, 0],
])('the displayed duration is %s', async (_, row, expected) => {
  const { db } = await openTestContext()
  expect(db.plannedActivities.newObject(plannedRow('a', row)).displayDuration.as('minutes')).toBe(expected)
})

test('an activity is skipped once its day is over in the time zone of the member', async () => {
  const { db, members } = await openTestContext()
  await db.workouts.save(workoutRow(1))
  const chosen = db.plannedActivities.newObject(plannedRow('a', { workoutId: 1, status: PlannedActivityStatus.Hidden }))
  await chosen.load('workout')
  const state = () => [chosen.isSkipped, chosen.isUnrevealed, chosen.shouldShowUnrevealedAiCard]
  runInAction(() => (members.todaysDate = DateTime.utc(2024, 3, 5)))
  expect(state()).toEqual([false, true, false])
  runInAction(() => (members.current = { id: 7, locale: null, hasRole: () => true }))
  expect(state()).toEqual([false, true, true])
  runInAction(() => (members.todaysDate = DateTime.utc(2024, 3, 6)))
  expect(state()).toEqual([true, false, false])

  for (const zone of ['America/Los_Angeles', 'Pacific/Auckland']) {
    runInAction(() => (members.timezoneId = zone))
    expect(chosen.renderDate.toFormat('yyyy-MM-dd HH:mm z')).toBe(`2024-03-05 00:00 ${zone}`)
  }
})

test('connected services get the workouts that suit them, from today on', async () => {
  const { db, members } = await openTestContext()
  const { Garmin, Wahoo, Zwift, Strava } = ExternalService
  runInAction(() => {
    members.current = { id: 7, locale: null, connectedPushProviders: [Garmin, Zwift, Wahoo, Strava] }
    members.todaysDate = DateTime.utc(2024, 3, 5)
  })
  await db.workouts.saveBatch([workoutRow(1), workoutRow(2, { type: WorkoutType.Outside })])
  const date = DateTime.utc(2024, 3, 5)
  const before = DateTime.utc(2024, 3, 4)
  const rows = [plannedRow('in', { workoutId: 1 }), plannedRow('out', { workoutId: 2 }), plannedRow('old', { workoutId: 2, date: before })]
  await db.plannedActivities.saveBatch([...rows, plannedRow('rest')])
  const sent = { memberId: 7, providerType: Garmin, workoutId: 2, updated: before, plannedActivityId: 'out' }
  await db.externalWorkoutSyncRecords.upsertBatch([
    { ...sent, id: 1, scheduledDate: date, syncSuccess: true },
    { ...sent, id: 2, scheduledDate: before, syncSuccess: true, providerType: Wahoo },
  ])
  const planned = await db.plannedActivities.include('workout', 'pushes').orderBy('id').toArrayAsync()
  const pushes = planned.map(({ providerPushNotifications }) =>
    providerPushNotifications.map(({ type, wasPushed, willPush }) => [type, wasPushed, willPush]),
  )
  expect(pushes).toEqual([
    [[Zwift, false, true]],
    [
      [Garmin, false, false],
      [Wahoo, false, false],
    ],
    [
      [Garmin, true, false],
      [Wahoo, false, true],
    ],
    [],
  ])
})
