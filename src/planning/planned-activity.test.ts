import { Duration } from 'luxon'
import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import type { PlannedActivity as PlannedActivityRow } from '../db/tables/planning'
import { openTestContext } from '../domain/test-context'
import { workoutRow } from '../domain/workouts/test-workouts'
import { StressEstimateType } from '../enums/activity'
import { OpenType } from '../enums/planning'
import type { PlannedActivity } from './planned-activity'
import { plannedRow } from './test-planning'

const minutes = (count: number) => Duration.fromObject({ minutes: count })
const rated = (value: number) => ({ stressEstimateType: StressEstimateType.Uir, stressEstimateValue: value })
const done = (value: number, type = StressEstimateType.Tss) => ({
  isManualComplete: true,
  actualStressEstimateType: type,
  actualStressEstimateValue: value,
})

test.each<[string, Partial<PlannedActivityRow>, Partial<PlannedActivity>]>([
  ['a score', {}, { tss: 60, intensityFactor: null, potentialTss: null }],
  ['a rating', rated(5), { tss: 56, intensityFactor: 0.75 }],
  ['a rating for a whole day', { ...rated(5), duration: minutes(900) }, { tss: 460 }],
  ['what is no rating', rated(0), { tss: 0, intensityFactor: null, intensity: 0 }],
  ['a ride without a workout', { ...rated(5), openType: OpenType.GroupRide }, { tss: 56, intensityFactor: null }],
  ['more than was planned', done(90), { tss: 90, potentialTss: 60, intensity: 90 }],
  ['a harder effort than planned', { ...done(7, StressEstimateType.Uir), actualDuration: minutes(30) }, { tss: 36, intensityFactor: 0.85 }],
  ['nothing that was logged', done(0), { tss: 60, actualTss: 0 }],
])('%s tells how hard it is', async (_, row, expected) => {
  const { db } = await openTestContext()
  expect(db.plannedActivities.newObject(plannedRow('a', row))).toMatchObject(expected)
})

test('a screen sees the workout that takes the place of another', async () => {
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
