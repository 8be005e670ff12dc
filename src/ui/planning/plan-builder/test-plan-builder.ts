import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import type { WebService } from '../../../../standins/web-service/server'
import { MemberApi } from '../../../api/endpoints/members'
import { CustomPlansClient } from '../../../api/endpoints/planning/custom-plans'
import { PlanBuilderEndpoint } from '../../../api/endpoints/planning/plan-builder'
import { PlannedActivityGroupsEndpoint } from '../../../api/endpoints/planning/planned-activities'
import { clientFor } from '../../../api/test-client'
import { SimpleEmitter } from '../../../core/simple-emitter'
import { openTestContext } from '../../../domain/test-context'
import { type PlanPhase, plansFromRecords } from '../../../planning/plans'
import { CalendarWriter } from '../../../planning/scheduling/calendar-writer'
import { RouteHistory } from '../../kit/window-frame/route-history'
import { type PlanBuilderServices, PlanBuilderViewModel } from './model'
import { PlanBuilderService } from './service'

/** Begins a training plan for tests, as a new member of the web service on a Wednesday. */
export async function openPlanBuilder(service: WebService) {
  const { db, signIn } = await openTestContext()
  const name = crypto.randomUUID()
  service.member(name, {}, name)
  const http = clientFor(service.url, name, name)
  const id = (await new MemberApi(http).get()).data.Id as number
  signIn(id)
  const todaysDate = DateTime.utc(2026, 3, 4)
  const members = { memberId: id, loggedInMember: { id }, current: { isMetric: true }, todaysDate, utcToday: todaysDate } as any

  const endpoint = new PlanBuilderEndpoint(http)
  const current = new CustomPlansClient(http, { log() {} })
  const plans = observable({ memberPlans: [] as PlanPhase[] }, {}, { deep: false })
  const refresh = async () => {
    const listed = plansFromRecords(await current.getCurrent({ uncached: true }))
    runInAction(() => (plans.memberPlans = listed))
  }
  const log = { log() {}, logWithIndexing() {} } as any
  const sync = { syncFull: async () => true }
  const writer = new CalendarWriter(db, { send: (request) => request() }, sync, log)
  const planDeleted = new SimpleEmitter<string>()
  /** If a test sets `isWorking` to false, plans can't be deleted from the calendar. */
  const calendar = { isWorking: true }
  const deletePlanFromCalendar = async (groupId: string) => {
    if (!calendar.isWorking) return false
    await new PlannedActivityGroupsEndpoint(http).delete(groupId)
    planDeleted.emit(groupId)
    return true
  }
  const online = { isOnline: true }
  const builder = new PlanBuilderService(
    endpoint,
    writer,
    online,
    members,
    { deletePlanFromCalendar },
    Object.assign(plans, { refresh }),
    sync,
    log,
  )
  const route = new RouteHistory('/calendar')
  const answer = async () => calendar.isWorking
  const vm = new PlanBuilderViewModel({
    members,
    online,
    builder,
    plans,
    route,
    credentials: { isAuthorized: true },
    settings: { value: () => true } as unknown as PlanBuilderServices['settings'],
    scheduling: { planDeleted, addOrUpdateAnnotation: answer, deleteAnnotation: answer },
    adaptations: { adaptStatusCheck: async () => {} },
    remoteLog: { debug: async () => {} },
  })
  return { vm, builder, endpoint, http, calendar, plans, refresh, route, db, sync, planDeleted }
}
