import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { demoMember } from '../../../../standins/web-service/seeds/members'
import { serviceForTests } from '../../../../standins/web-service/test-client'
import { writeRecord } from '../../../domain/web-records/fields'
import { AnnotationType, RacePriority } from '../../../enums/calendar'
import { RideType } from '../../../enums/planning'
import { plannedRow, seriesRow } from '../../../planning/test-planning'
import { calendarRecurrenceFields, plannedActivityToRecord, seriesTemplate } from '../../../planning/web-records'
import { clientFor } from '../../test-client'
import { AnnotationsEndpoint } from './annotations'
import { CalendarRecurrencesEndpoint, CalendarSchedulingEndpoint } from './calendar'
import { CustomPlansClient } from './custom-plans'
import { PlanBuilderEndpoint } from './plan-builder'
import { PlannedActivitiesEndpoint, PlannedActivityGroupsEndpoint } from './planned-activities'

const requests: string[] = []
const { running } = serviceForTests({ log: (line) => requests.push(line) })
const demoClient = () => clientFor(running().url, demoMember.username, demoMember.password)
/** Returns the requests that the simulated web service got since the last call. */
const asked = () => requests.splice(0).map((line) => line.split(' ').slice(1, 3).join(' '))

/** Returns midnight of this date in Auckland, which is still the day before in UTC. */
const day = (date: string) => DateTime.fromISO(date, { zone: 'Pacific/Auckland' })
const rideOn = (id: string, date: string) => plannedActivityToRecord(plannedRow(id, { date: day(date) }))

test('A day keeps its date on the way to the service and back, in any time zone', async () => {
  const activities = new PlannedActivitiesEndpoint(demoClient())
  const weeks = new CalendarSchedulingEndpoint(activities.http)
  const days = async () => {
    const { models } = await activities.getBatch((await activities.getStubs()).models.map(({ id }) => id))
    return models.map(({ Date: date }) => date.slice(5, 10)).sort()
  }
  await activities.put(rideOn('a', '2026-03-04'))
  await activities.put(rideOn('b', '2026-03-06'))
  await weeks.pushWeeks(day('2026-03-04'), 7)
  expect(await days()).toEqual(['03-11', '03-13'])
  await weeks.pullWeeks(day('2026-03-11'), 7)
  // In Auckland, summer time ends between these two dates.
  await weeks.copyWeeks(day('2026-03-02'), day('2026-04-06'), 7)
  await weeks.moveWeeks(day('2026-03-02'), day('2026-03-09'), 3)
  expect(await days()).toEqual(['03-06', '03-11', '04-08', '04-10'])
  await weeks.clear(day('2026-03-11'), day('2026-04-08'))
  expect(await days()).toEqual(['03-06', '04-10'])
})

test("A planned ride can be previewed with another type, changed and deleted, even when it's already deleted", async () => {
  const activities = new PlannedActivitiesEndpoint(demoClient())
  const { Activities } = await activities.put(rideOn('c', '2026-05-04'))
  expect(Activities).toMatchObject([{ Id: 'c', Date: '2026-05-04T00:00:00.000Z' }])
  const preview = await activities.toggleOpenType('c', RideType.GroupRide, true)
  expect([preview.Activity.Name, (await activities.get('c'))?.Name]).toEqual(['Group Ride', 'Plan c'])
  await activities.toggleOpenType('c', RideType.SoloRide)
  expect((await activities.get('c'))?.Name).toBe('Solo Ride')
  const deletions = [await activities.delete('c', 1001), await activities.delete('c', 1001)]
  expect(deletions.map(({ Annotations }) => Annotations.AddedOrModified)).toEqual([[], []])
  expect(await activities.get('c')).toBeUndefined()
})

test('A series is split at the requested day', async () => {
  const endpoint = new CalendarRecurrencesEndpoint(demoClient())
  const row = seriesRow('series', { startDate: day('2026-03-03'), endDate: day('2026-04-28') })
  const series = writeRecord(calendarRecurrenceFields, row)
  expect(await endpoint.post(series)).toMatchObject({ StartDate: '2026-03-03T00:00:00.000Z', EndDate: '2026-04-28T00:00:00.000Z' })
  const later = { ...series, DataTemplate: seriesTemplate(plannedRow('a', { date: day('2026-04-08') })) }
  expect(await endpoint.putThisAndFuture(later, day('2026-04-07'))).toMatchObject({
    UpdatedRecurrence: { Id: 'series', EndDate: '2026-04-06T00:00:00.000Z' },
    NewRecurrence: { StartDate: '2026-04-08T00:00:00.000Z', EndDate: '2026-04-28T00:00:00.000Z' },
  })
})

test('Changed annotations are fetched completely, and a change succeeds even if that fails', async () => {
  const groups = new PlannedActivityGroupsEndpoint(demoClient())
  const plan = { memberId: 1001, planId: 101, startingWeek: day('2026-06-01'), trainingDays: null, adaptForHiatus: false }
  const add = () => groups.post({ ...plan, ftpEvaluationMode: null }, DateTime.utc())
  asked()
  const added = await add()
  expect(added.Annotations.AddedOrModified).toContainEqual(expect.objectContaining({ typeId: AnnotationType.PlanStart, data: 101 }))
  expect(asked()).toEqual(['POST /v2/plannedactivitygroups', expect.stringMatching(/^GET \/v4\/annotations\?ids=/)])

  running().set({ fail: { status: 503, path: 'v4/annotations' } })
  const without = await add()
  running().set({ fail: null })
  expect(without).toMatchObject({ Annotations: { AddedOrModified: [] }, annotationsError: { status: 503 } })
  expect(without.Activities.length).toBe(added.Activities.length)

  const annotations = new AnnotationsEndpoint(groups.http)
  for (const { Activities } of [added, without]) await groups.delete(Activities[0]!.PlannedActivityGroupId)
  expect((await annotations.getStubs()).models).toEqual([])
})

test('A plan with a race can be created, found, renamed and moved to another start', async () => {
  const builder = new PlanBuilderEndpoint(demoClient())
  const plans = new CustomPlansClient(builder.http, { log() {} })
  const none = { activities: [], stageEvents: [], existingEvents: [], existingStageEvents: [] }
  const input = { name: 'Summer', startDate: '2026-08-03', noGoalEvents: null, aEvents: [{ date: '2026-09-13' }], defaultVolume: 1 }
  const race = plannedActivityToRecord(plannedRow('race', { date: day('2026-09-13'), racePriority: RacePriority.A }))
  const { CustomPlanId } = await builder.savePlan({ ...none, input, activities: [race] })
  expect(await plans.getOverlappingPlan(day('2026-09-13'), day('2026-12-24'))).toBe(CustomPlanId)
  expect((await builder.getExistingEventsAfterAndIncludingDate(day('2026-09-13'))).Events).toMatchObject([{ Id: 'race' }])

  const { Annotations } = await builder.updateCustomPlanName(CustomPlanId!, 'Autumn')
  expect(Annotations.AddedOrModified).toMatchObject([{ title: 'Autumn', typeId: AnnotationType.CustomPlanStart }])
  await builder.updateCustomPlan(CustomPlanId!, { ...none, input: { ...input, startDate: '2026-08-10' } })
  expect(await plans.getCurrent()).toMatchObject([{ id: CustomPlanId, start: '2026-08-10T00:00:00.000Z' }])
})

test('Special characters of ids are encoded in the addresses of requests', async () => {
  const asked: string[] = []
  const answer = async (path: string) => {
    asked.push(path)
    return { data: {}, headers: {} }
  }
  const http: any = { get: answer, put: answer, post: answer, delete: answer }
  const id = 'a/b&c=d'
  const plans = new CustomPlansClient(http, { log() {} })
  const builder = new PlanBuilderEndpoint(http)
  const activities = new PlannedActivitiesEndpoint(http)
  const annotations = new AnnotationsEndpoint(http)
  const body = {} as any
  const calls = [
    () => annotations.delete([id, id]),
    () => annotations.deleteGroupedAnnotations(id, 1),
    () => activities.delete(id, 7),
    () => activities.toggleOpenType(id, RideType.SoloRide),
    () => new PlannedActivityGroupsEndpoint(http).delete(id),
    () => builder.fetchCustomPlan(id),
    () => builder.fetchAdHocPlan(id),
    () => builder.updateAdHocPlan(id, body),
    () => builder.updateCustomPlan(id, body),
    () => builder.updateMastersPlan(id, body),
    () => builder.updateTriPlan(id, body),
    () => builder.updateFtpEvaluationMode(id, body),
    () => builder.updateCustomPlanName(id, ''),
    () => builder.addRaceToCustomPlan(id),
    () => plans.testSkipPlanWeek(id),
    () => plans.testSkipPlanDay(id),
    () => plans.adaptCustomPlan(id, []),
    () => plans.adaptOverview(id),
    () => plans.adaptMissedWorkoutsAndVacation(id, 1),
    () => plans.getAdaptations(id),
    () => plans.getPlannedActivityAdaptations(id, id),
  ]
  for (const call of calls) await call()
  expect(asked.length).toBe(calls.length)
  expect(asked.filter((path) => path.includes(id) || !path.includes(encodeURIComponent(id)))).toEqual([])
})
