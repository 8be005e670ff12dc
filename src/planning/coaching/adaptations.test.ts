import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { MemberApi } from '../../api/endpoints/members'
import { CustomPlansClient } from '../../api/endpoints/planning/custom-plans'
import { PlanBuilderEndpoint } from '../../api/endpoints/planning/plan-builder'
import { OfflineWriteBlocked } from '../../api/request-sender'
import { clientFor } from '../../api/test-client'
import { DefaultLogger } from '../../core/logging/default-logger'
import { openTestContext } from '../../domain/test-context'
import { AdaptationType } from '../../enums/coaching'
import { CalendarWriter, storeChanges } from '../scheduling/calendar-writer'
import { PlanAdaptationService } from './adaptations'

const requests: string[] = []
const { running } = serviceForTests({ log: (line) => requests.push(line) })

async function open() {
  const { db, signIn } = await openTestContext()
  const name = crypto.randomUUID()
  running().member(name, {}, name)
  const http = clientFor(running().url, name, name)
  const memberId = (await new MemberApi(http).get()).data.Id as number
  signIn(memberId)
  const log = new DefaultLogger('test')
  const online = { isOnline: true }
  const send = async <T>(request: () => Promise<T>) => {
    if (!online.isOnline) throw new OfflineWriteBlocked()
    return request()
  }
  const writer = new CalendarWriter(db, { send }, { syncFull: vi.fn() }, log)
  const rides = { isPolling: false, getLatestWorkoutRecordStatus: async () => ({ id: 'ride', settled: true }) }
  const surveys = { isPolling: false, hasSyncedSurveyResponse: async () => true }
  const client = new CustomPlansClient(http, log)
  const service = new PlanAdaptationService(db, client, writer, online, rides, surveys, log)
  return { db, memberId, http, client, online, rides, surveys, service }
}

test('a plan is adapted to the last ride once it is known how that went', async () => {
  const { db, http, online, rides, surveys, service } = await open()
  const monday = DateTime.utc().startOf('week')
  const input = { name: 'Spring', startDate: monday, noGoalEvents: { end: monday.plus({ weeks: 4 }) }, aEvents: [], defaultVolume: 1 }
  const none = { activities: [], stageEvents: [], existingEvents: [], existingStageEvents: [] }
  await storeChanges(db, await new PlanBuilderEndpoint(http).savePlan({ ...none, input }))
  expect(await service.adaptStatus()).toMatchObject({ adaptationType: AdaptationType.None, pendingActivities: [] })

  running().set({ scene: 'adapt-plan' })
  requests.length = 0
  const later = []
  for (const [what, name, value] of [
    [online, 'isOnline', false],
    [rides, 'isPolling', true],
    [surveys, 'isPolling', true],
    [rides, 'getLatestWorkoutRecordStatus', async () => ({ id: '', settled: false })],
    [surveys, 'hasSyncedSurveyResponse', async () => false],
  ] as [any, string, unknown][]) {
    const before = what[name]
    what[name] = value
    later.push(await service.adaptStatus())
    what[name] = before
  }
  expect({ later, requests }).toEqual({ later: [null, null, null, null, null], requests: [] })

  const { activities, customPlanId } = (await service.adaptStatus())!
  const proposed = activities[0]!
  const stored = async () => (await db.plannedActivities.get(proposed.id))!.name
  expect(await stored()).not.toBe(proposed.name)
  online.isOnline = false
  expect(await service.adaptCustomPlan(customPlanId, [])).toBeNull()
  online.isOnline = true
  expect(await service.adaptCustomPlan(customPlanId, [])).not.toBeNull()
  expect(await stored()).toBe(proposed.name)
  running().set({ scene: null })
})

test('time off lasts whole days, also over a change of summer time', async () => {
  const { client, db, memberId, service } = await open()
  const annotation = (id: string, duration: string) => ({
    id,
    duration,
    date: '2026-03-04T00:00:00.000Z',
    memberId,
    created: '2026-03-01T00:00:00Z',
    updated: '2026-03-01T00:00:00Z',
    colorId: 1,
    typeId: 4,
    title: '',
    text: '',
    data: null,
    timeOfDay: null,
    plannedActivityGroupId: null,
  })
  const AddedOrModified = [annotation('a', '2.05:00:00'), annotation('b', '1.23:00:00')]
  const answer = { Activities: { AddedOrModified: [], Deleted: [] }, Annotations: { AddedOrModified } }
  vi.spyOn(client, 'testSkipPlanWeek').mockResolvedValue(answer)
  await service.testSkipPlanWeek('plan')
  const stored = await db.annotations.toArrayAsync()
  expect(stored.map(({ duration }) => duration.as('days'))).toEqual([2, 2])
})

test('a refused workout is sent with its date', async () => {
  const { client, service } = await open()
  const dismiss = vi.spyOn(client, 'dismissAdaptations')
  await service.dismissAdaptations({ originalWorkoutId: 1, suggestedWorkoutId: 2, workoutDate: DateTime.utc(2024, 3, 7) })
  expect(dismiss).toHaveBeenCalledWith({ originalWorkoutId: 1, suggestedWorkoutId: 2, workoutDate: '2024/3/7' })
})
