import { expect, test } from 'vitest'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { FAR_FUTURE_DATE } from '../../domain/helpers/dates'
import { writeRecord } from '../../domain/web-records/fields'
import { metricValuesOf } from '../../planning/activity-metrics'
import { plannedRow, seriesRow } from '../../planning/test-planning'
import { calendarRecurrenceFields, plannedActivityToRecord } from '../../planning/web-records'
import { MemberSyncAction, PlannedActivitiesSyncAction } from '../actions/catalogs'
import { never } from '../test-computer'
import { deskForTests } from '../test-desk'

const { running, ask } = serviceForTests()
const { startRun, sql } = deskForTests(running)

const planThere = (id: string, name: string, sets: number) =>
  ask('PUT v3/plannedactivities', plannedActivityToRecord(plannedRow(id, { name }), metricValuesOf({ core: sets })), {
    'GlimmerFenn-JsonFormat': 'default',
  })
/** Names of all planned activities on this computer, with their number of strength exercises for the core. */
const here = async () => {
  const rows = await sql(`SELECT name, value FROM PlannedActivity LEFT JOIN PlannedActivityMetric AS sets
    ON plannedActivityId = PlannedActivity.id AND sets.type = 6 ORDER BY name`)
  return rows.map(({ name, value }) => [name, value])
}

test('Activities from another device come with their working sets, also after a change of the time zone', async () => {
  const { dbContext } = await startRun()
  await dbContext.plannedActivities.upsert(plannedRow('ours', { memberId: 1001, name: 'Only here', updated: FAR_FUTURE_DATE }))
  await planThere('lift', 'Lift', 3)
  await planThere('other', 'Other', 1)
  const first = [
    ['Lift', 3],
    ['Only here', null],
    ['Other', 1],
  ]
  await new PlannedActivitiesSyncAction(await startRun()).run(never)
  expect(await here()).toEqual(first)

  await planThere('lift', 'Lift more', 4)
  await ask('DELETE v3/plannedactivities?id=other&memberid=1001')
  await new MemberSyncAction(await startRun()).run(never)
  expect(await here()).toEqual(first)
  await new MemberSyncAction(await startRun({ timezoneUpdated: true })).run(never)
  expect(await here()).toEqual([
    ['Lift more', 4],
    ['Only here', null],
  ])
})

test('Each of two quick changes is fetched', async () => {
  const context = await startRun()
  for (const name of ['First', 'Second']) {
    await planThere('quick', name, 1)
    await new PlannedActivitiesSyncAction(context).run(never)
    expect(await here()).toContainEqual([name, 1])
  }
})

test('Series are fetched with planned activities, so that a day that has left its series is not shown twice', async () => {
  const series = seriesRow('weekly', { memberId: 1001, creatorId: 1001 })
  const leaveThere = async (excludedIndices: number[]) => {
    const record = writeRecord(calendarRecurrenceFields, { ...series, excludedIndices })
    await ask('POST v2/calendarrecurrences', record, { 'GlimmerFenn-JsonFormat': 'default' })
    await new PlannedActivitiesSyncAction(await startRun()).run(never)
    return sql("SELECT excludedIndices FROM CalendarRecurrence WHERE id = 'weekly'")
  }
  expect(await leaveThere([])).toEqual([{ excludedIndices: '[]' }])
  expect(await leaveThere([1])).toEqual([{ excludedIndices: '[1]' }])
})

test('Adding or deleting a plan also changes its annotations and phases', async () => {
  const rows = async (table: string) => (await sql(`SELECT id FROM ${table}`)).length
  const fetched = async () => {
    await new PlannedActivitiesSyncAction(await startRun()).run(never)
    return [await rows('Annotation'), await rows('CustomPlanPhase')]
  }
  const [names, phases] = await fetched()
  const input = {
    name: 'Summer',
    startDate: '2026-03-04T00:00:00.000Z',
    aEvents: [{ date: '2026-04-12T00:00:00.000Z' }],
    defaultVolume: 1,
    volumeChanges: [],
    planChanges: [],
    defaultTrainingDays: [[{ day: 1 }], [], [], [{ day: 3 }], [], [{ day: 5 }], []],
    trainingDayChanges: [],
  }
  await ask('POST v2/planbuilder/custom-plan/', { input, activities: [] })
  const [newNames, newPhases] = await fetched()
  expect([newNames! > names!, newPhases! > phases!]).toEqual([true, true])
  const { body: plans } = await ask('GET v1/customplans/current')
  await ask(`DELETE v2/plannedactivitygroups?groupId=${plans[0].plannedActivityGroupId}`)
  expect(await fetched()).toEqual([names, phases])
})
