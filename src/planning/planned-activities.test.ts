import { DateTime, Duration } from 'luxon'
import { autorun, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { openTestContext } from '../domain/test-context'
import { ActivityMetricType, ActivityType } from '../enums/activity'
import { CustomPlanDiscipline } from '../enums/calendar'
import { metricValuesOf, storeWorkingSets } from './activity-metrics'
import { PlannedActivityService } from './planned-activities'
import { plannedRow, seriesRow } from './test-planning'

async function open() {
  const context = await openTestContext()
  return { ...context, service: new PlannedActivityService(context.db) }
}

test('a ride shows which activity was planned, and the planned activity shows what was ridden', async () => {
  const { db, members, service } = await open()
  runInAction(() => (members.todaysDate = DateTime.utc(2024, 3, 6)))
  const dateTime = DateTime.utc(2024, 3, 5, 18)
  const duration = Duration.fromObject({ minutes: 40 })
  await db.workoutRecords.upsert({ id: 'ride', memberId: 7, dateTime, duration, tss: 45, updated: dateTime })
  await service.save(db.plannedActivities.newObject(plannedRow('plan')))
  const ride = (await db.workoutRecords.get('ride'))!
  const plan = (await service.get('plan'))!

  const seen: unknown[] = []
  const stop = autorun(() => seen.push([ride.matchedActivity?.name, plan.isSkipped, plan.tss, plan.displayDuration.as('minutes')]))
  plan.assign({ workoutRecordId: 'ride' })
  await service.save(plan)
  await vi.waitFor(() => expect(seen.at(-1)).toEqual(['Plan plan', false, 45, 40]))
  expect(seen[0]).toEqual([undefined, true, 60, 60])
  expect({ potentialTss: plan.potentialTss, isComplete: plan.isComplete }).toEqual({ potentialTss: 60, isComplete: true })
  stop()
})

test('a triathlon can not be dragged any more once one of its legs is done', async () => {
  const { service, db } = await open()
  const stage = { plannedActivityGroupId: 'race', discipline: CustomPlanDiscipline.OlympicTriathlon }
  await db.plannedActivities.saveBatch([
    plannedRow('a', { ...stage, type: ActivityType.Running }),
    plannedRow('b', { ...stage }),
    plannedRow('c', { plannedActivityGroupId: 'tour', discipline: CustomPlanDiscipline.GranFondo, workoutRecordId: 'x' }),
  ])
  await service.load()
  const canDrag = () => ['race', 'tour', 'none'].map((group) => service.canDragPlannedActivityGroupItem(group))
  expect(canDrag()).toEqual([true, true, true])
  await db.plannedActivities.update({ id: 'a', workoutRecordId: 'run' })
  expect(canDrag()).toEqual([false, true, true])
})

test('another process gets a day of a series as a plain record', async () => {
  const { service } = await open()
  const record = { ...plannedRow('a'), calendarRecurrence: seriesRow('s'), recurrenceIndex: 3 }
  expect(service.fromSharedPlannedActivity(record)).toMatchObject({
    name: 'Plan a',
    recurrenceId: 's',
    recurrenceIndex: 3,
    isRecurring: true,
  })
  expect(service.fromSharedPlannedActivity(plannedRow('a'))).toMatchObject({ recurrenceId: null, isRecurring: false, isStored: false })
})

test('working sets are those that the web service has answered last', async () => {
  const { db, members, service } = await open()
  runInAction(() => (members.current = { id: 7, locale: null, hasRole: () => true }))
  await service.save(db.plannedActivities.newObject(plannedRow('a', { type: ActivityType.StrengthTraining })))
  const plan = (await service.get('a'))!
  const moment = DateTime.utc(2024, 3, 5)
  const answer = (id: number, type: ActivityMetricType, value: number) => ({
    id,
    type,
    value,
    parameters: null,
    created: moment,
    updated: moment,
  })
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(plan.workingSets))
  const { WorkingSetsCore, WorkingSetsUpperBody, Distance } = ActivityMetricType
  await storeWorkingSets(db.plannedActivityMetrics, 'a', [answer(1, WorkingSetsCore, 3), answer(2, WorkingSetsUpperBody, 4)])
  await storeWorkingSets(db.plannedActivityMetrics, 'a', [answer(3, WorkingSetsCore, 5), answer(4, Distance, 100)])
  const sets = { core: 5, full: 0, lower: 0, upper: 4 }
  await vi.waitFor(() => expect(seen.at(-1)).toEqual(sets))
  expect((await db.plannedActivityMetrics.toArrayAsync()).map(({ id }) => id).sort()).toEqual([2, 3])
  expect(metricValuesOf(sets)).toEqual({ 6: 5, 7: 0, 8: 0, 9: 4 })
  stop()
})
