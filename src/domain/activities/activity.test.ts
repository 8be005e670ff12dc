import { DateTime, Duration } from 'luxon'
import { expect, test } from 'vitest'
import { ActivityKey, ActivityMetricType, ActivityType, StressEstimateType } from '../../enums/activity'
import { second } from '../rides/file/test-ride'
import { openTestContext } from '../test-context'
import { runHasPower } from './activity'

const hour = Duration.fromObject({ hours: 1 })
const updated = DateTime.utc(2024, 5, 1)

async function open() {
  const { db } = await openTestContext()
  let metricId = 0
  const metrics = (activityId: string, values: Partial<Record<ActivityMetricType, number>>) =>
    db.activityMetrics.saveBatch(
      Object.entries(values).map(([type, value]) => ({ id: ++metricId, activityId, type: Number(type), value, parameters: null, updated })),
    )
  const read = async (id: string) => {
    const related = db.activities.include(
      'cyclingActivity.workout',
      'runningActivity',
      'metrics',
      'values',
      'matchedPlannedActivity.metrics',
    )
    return (await related.where((row) => row.id.is(id)).toArrayAsync())[0]!
  }
  return { db, metrics, read }
}

test('sports other than rides and runs take their figures from metrics', async () => {
  const { db, metrics, read } = await open()
  const types = { ride: 1, run: 2, swim: 3, hike: 7 }
  await db.activities.upsertBatch(
    Object.entries(types).map(([id, type]) => ({ id, type, memberId: 7, stressType: StressEstimateType.Uir, stressValue: 7 })),
  )
  await db.workouts.upsert({ id: 5, name: 'Hill', creatorId: 1 })
  const figures = { activeDuration: hour, distance: 30, stressEstimateType: StressEstimateType.Tss, stressEstimateValue: 80 }
  await db.cyclingActivities.upsert({ ...figures, id: 'ride', duration: hour, ftp: 250, hasPowerData: true, workoutId: 5 })
  await db.runningActivities.upsert({ ...figures, id: 'run', duration: hour, distance: 12, excludeFromPersonalRecords: true })
  await metrics('ride', { [ActivityMetricType.ActiveDuration]: 1800 })
  await metrics('swim', { [ActivityMetricType.ActiveDuration]: 3600, [ActivityMetricType.Distance]: 1500 })
  await metrics('swim', { [ActivityMetricType.PoolLengthUnit]: 1 })
  await db.activityValues.save({ id: 1, activityId: 'hike', key: ActivityKey.ExternalActivitySubSport, value: 'alpine', updated })

  const answers = async (id: string) => {
    const { name, distance, activeDuration, ftp, tss, hasPowerData, includeInPersonalRecords, poolLengthUnit, subSport } = await read(id)
    return [name, distance, activeDuration.as('minutes'), ftp, tss, hasPowerData, includeInPersonalRecords, poolLengthUnit, subSport]
  }
  expect(await Promise.all(Object.keys(types).map(answers))).toEqual([
    ['Hill', 30, 30, 250, 80, true, true, null, null],
    ['', 12, 60, null, 80, null, false, null, null],
    ['', 1500, 60, null, 72, false, false, 1, null],
    ['', null, 0, null, 0, false, false, null, 'alpine'],
  ])
})

test('strength training counts the planned sets until the member logs some', async () => {
  const { db, metrics, read } = await open()
  await db.activities.upsertBatch(['planned', 'logged', 'alone'].map((id) => ({ id, type: ActivityType.StrengthTraining, memberId: 7 })))
  for (const [at, workoutRecordId] of ['planned', 'logged'].entries()) {
    const plannedActivityId = `for ${workoutRecordId}`
    await db.plannedActivities.upsert({ id: plannedActivityId, memberId: 7, workoutRecordId })
    await db.plannedActivityMetrics.upsertBatch([
      { id: 2 * at, plannedActivityId, type: ActivityMetricType.WorkingSetsCore, value: 3 },
      { id: 2 * at + 1, plannedActivityId, type: ActivityMetricType.WorkingSetsUpperBody, value: 4 },
    ])
  }
  await metrics('logged', { [ActivityMetricType.WorkingSetsCore]: 2, [ActivityMetricType.WorkingSetsLowerBody]: 3 })
  const sets = async (id: string) => {
    const { plannedWorkingSets, totalWorkingSets, workingSetsCore } = await read(id)
    return [plannedWorkingSets, totalWorkingSets, workingSetsCore]
  }
  expect([await sets('planned'), await sets('logged'), await sets('alone')]).toEqual([
    [7, 7, null],
    [7, 5, 2],
    [0, 0, null],
  ])
})

test('a run has power data if a reading lies within its first 100 seconds', () => {
  const withPowerAt = (tick: number) => runHasPower(Array.from({ length: 200 }, (_, at) => second(at, { power: at === tick ? 240 : null })))
  expect([withPowerAt(99), withPowerAt(100)]).toEqual([true, false])
})
