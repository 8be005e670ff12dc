import { DateTime, Duration } from 'luxon'
import { expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../../standins/web-service/test-client'
import { PlannedActivitiesEndpoint } from '../../../api/endpoints/planning/planned-activities'
import { ActivityType } from '../../../enums/activity'
import { CustomPlanDiscipline, RacePriority } from '../../../enums/calendar'
import { storeChanges } from '../../../planning/scheduling/calendar-writer'
import { type PlanAdaptation, PlanAdaptations } from '../../../planning/scheduling/plan-adaptations'
import { plannedActivityToRecord } from '../../../planning/web-records'
import { PlanEventModel } from '../races/plan-event'
import { StageEventModel } from '../races/stage-event'
import { stageRaceFrom } from './mappers'
import { openPlanBuilder } from './test-plan-builder'

const { running } = serviceForTests({ now: () => Date.parse('2026-03-04T08:00:00Z') })

/** Opens a training plan of six weeks that leads to a race. Questions about adapting the plan go to a mock. */
async function openPlan(withTour = false) {
  const opened = await openPlanBuilder(running())
  const { vm, builder, db, http, plans, refresh } = opened
  const log = { log() {} } as any
  const closeDialog = vi.fn()
  const dialogs = { adaptPlan: vi.fn((_: PlanAdaptation) => closeDialog) }
  const notices = { show: vi.fn(), hide() {} }
  const pages = { openFor: vi.fn(), openRaces: vi.fn() }
  const adaptations = new PlanAdaptations(
    db,
    dialogs,
    notices,
    () => builder,
    () => pages,
    log,
  )
  const details = { duration: Duration.fromObject({ hours: 2 }), tss: 150, discipline: CustomPlanDiscipline.Gravel }
  const goal = { ...details, id: crypto.randomUUID(), name: 'Goal', date: DateTime.utc(2026, 4, 12) }
  vm.setModelProp('planName')('Hills')
  vm.addEvent(new PlanEventModel(vm.surroundingsOf(false), goal))
  if (withTour) {
    const stage = { ...details, id: crypto.randomUUID(), name: 'Stage', racePriority: RacePriority.C, date: DateTime.utc(2026, 3, 21) }
    const tour = new StageEventModel(vm.surroundingsOf(false), { name: 'Tour', racePriority: RacePriority.C })
    tour.addEvent(new PlanEventModel(vm.surroundingsOf(false), { ...stage, plannedActivityGroupId: tour.id }))
    vm.addStageRace(tour)
  }
  await vm.savePlanToCalendar()
  await refresh()
  const plan = () => plans.memberPlans[0]!
  const activities = new PlannedActivitiesEndpoint(http)
  /** Saves a race as its form does. After that, the member may be asked whether to adapt their training plan. */
  const saveRace = async (id: string, changes: object, isNew = false) => {
    const race = (await db.plannedActivities.get(goal.id))!.clone({ id, ...changes })
    await storeChanges(db, await activities.put(plannedActivityToRecord(race)))
    await adaptations.adjustCustomPlan(plan().id, false, isNew ? id : undefined)
  }
  const sayYes = () => dialogs.adaptPlan.mock.lastCall![0].primaryAction()
  return { ...opened, goal, plan, saveRace, sayYes, closeDialog, notices, pages }
}

test('a plan is adapted when its goal moves to another week, and the question stays open if that fails', async () => {
  const { goal, plan, saveRace, sayYes, refresh, closeDialog, notices, db, endpoint, sync } = await openPlan()
  expect(plan().end.toISODate()).toBe('2026-04-12')
  await saveRace(goal.id, { date: DateTime.utc(2026, 4, 19) })
  running().set({ fail: { status: 500, path: 'v2/planbuilder' } })
  await sayYes()
  running().set({ fail: null })
  vi.spyOn(endpoint, 'fetchCustomPlan').mockResolvedValueOnce({ Weeks: [{}] })
  await sayYes()
  expect({ closeDialogCallsCount: closeDialog.mock.calls.length, showCallsCount: notices.show.mock.calls.length }).toEqual({
    closeDialogCallsCount: 0,
    showCallsCount: 2,
  })
  const syncFull = vi.spyOn(sync, 'syncFull')
  await sayYes()
  expect(syncFull).toHaveBeenCalledOnce()
  await refresh()
  expect({ closeDialogCallsCount: closeDialog.mock.calls.length, end: plan().end.toISODate() }).toEqual({
    closeDialogCallsCount: 1,
    end: '2026-04-19',
  })
  const ofPlan = await db.plannedActivities.where((row) => row.plannedActivityGroupId.is(plan().plannedActivityGroupId)).toArrayAsync()
  expect(ofPlan.filter(({ date }) => date > DateTime.utc(2026, 4, 12))).toHaveLength(3)
  expect(new Set(ofPlan.map(({ date }) => +date)).size).toBe(ofPlan.length)
})

test('a race soon after the end of a plan can be added to it', async () => {
  const { plan, saveRace, sayYes, refresh, db } = await openPlan()
  await saveRace('later', { date: DateTime.utc(2026, 4, 25), racePriority: RacePriority.B, customPlanId: null }, true)
  await sayYes()
  await refresh()
  expect({ customPlanId: (await db.plannedActivities.get('later'))?.customPlanId, end: plan().end.toISODate() }).toEqual({
    customPlanId: plan().id,
    end: '2026-04-26',
  })
})

test("plans with a stage race aren't adapted automatically, but open for editing", async () => {
  const { goal, plan, saveRace, sayYes, pages, closeDialog } = await openPlan(true)
  await saveRace(goal.id, { date: DateTime.utc(2026, 4, 19) })
  await sayYes()
  await saveRace('new', { date: DateTime.utc(2026, 4, 1) }, true)
  await sayYes()
  expect({ openRacesCalls: pages.openRaces.mock.calls, openForCalls: pages.openFor.mock.calls }).toEqual({
    openRacesCalls: [[plan().id]],
    openForCalls: [[plan().id, 'new']],
  })
  expect(closeDialog).toHaveBeenCalledTimes(2)
})

test('stages are sorted by day, and the legs of a triathlon in race order', () => {
  const { Cycling, Running, Swimming } = ActivityType
  const record = (Type: ActivityType, day: number) => ({ Id: `${Type} ${day}`, Type, Date: `2026-06-0${day}T00:00:00Z` })
  const stagesOf = (IsTri: boolean, Activities: object[]) =>
    stageRaceFrom({ IsTri, Activities, StartDate: '2026-06-01T00:00:00Z' }, (isTri) => ({
      isTri,
      planStartDate: DateTime.utc(2026, 3, 4),
      members: { todaysDate: DateTime.utc(2026, 3, 4), current: null },
    })).stages.map(({ id }) => id)
  expect(stagesOf(true, [record(Running, 1), record(Swimming, 1), record(Cycling, 1)])).toEqual(['3 1', '1 1', '2 1'])
  expect(stagesOf(false, [record(Cycling, 3), record(Cycling, 2)])).toEqual(['1 2', '1 3'])
})
