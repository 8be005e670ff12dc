import { randomUUID } from 'node:crypto'
import { AnnotationType, RacePriority, timeOffAnnotations } from '../../src/enums/calendar'
import { addDays, Calendar, changeSet, sentDay, todayOf } from './calendar'
import { type BuiltPlan, schedulePlan } from './plan-calendar'
import { blocksOf, extension, preview } from './plan-weeks'
import { asWritten, type Call, camelCase, field, Refusal, type Resources } from './resource'
import { everybody, type Row, type Store } from './store'

/** Answers requests about training plans for a member. They are made of ready-made plans, which are repeated until the day of the goal. */
export function planResources(store: Store, now: () => number): Resources {
  const calendarOf = ({ member }: Call) => new Calendar(store, member, now)
  const existing = (call: Call, id = call.query.customPlanId ?? call.path.id): Row => {
    const found = store.one('customPlan', call.member, id ?? '')
    if (!found) throw new Refusal(404, `There is no custom plan "${id}"`)
    return found
  }
  const ofGroup = (call: Call, groupId: string) =>
    calendarOf(call)
      .planned()
      .filter(({ plannedActivityGroupId }) => plannedActivityGroupId === groupId)

  const apply = (call: Call, { id: customPlanId, plannedActivityGroupId }: Row, plan: BuiltPlan) => {
    const ids = { customPlanId, plannedActivityGroupId }
    const { activities, deleted, annotations, deletedAnnotations } = schedulePlan(store, calendarOf(call), plan, ids)
    return { ...updated(activities, deleted, annotations, deletedAnnotations), customPlanId }
  }
  const update = (call: Call) => apply(call, existing(call), call.body)
  /** Finds a ready-made training plan that the member has put on the calendar unchanged. */
  const adHoc = (call: Call, isMeant: (plan: Row) => boolean): Row => {
    const found = store.all('customPlan', call.member).find((plan) => plan.adHocPlanId !== null && isMeant(plan))
    if (!found) throw new Refusal(404, 'There is no such plan from the catalogue on the calendar')
    return found
  }
  const catalogued = (plan: Row) => store.one('plan', everybody, plan.adHocPlanId)!
  const postpone = (call: Call) => {
    const coming = ofGroup(call, existing(call).plannedActivityGroupId).filter(
      ({ date, racePriority }) => date >= todayOf(store, call.member, now()) && racePriority === RacePriority.None,
    )
    const days = Number(call.path.days)
    return updated(
      coming.map((activity) => store.write('plannedActivity', call.member, { ...activity, date: addDays(activity.date, days) })),
    )
  }
  return {
    'POST v2/planbuilder/preview': ({ body }) => preview(store, blocksOf(store, body)),
    'GET v2/planbuilder/recommended-volume': () => 1,
    'POST v2/planbuilder/custom-plan': (call) => {
      field(call.body, 'input')
      const ids = { customPlanId: randomUUID(), plannedActivityGroupId: randomUUID() }
      const { activities, annotations } = schedulePlan(store, calendarOf(call), call.body, ids)
      return { ...changeSet(activities, annotations), customPlanId: ids.customPlanId }
    },
    'GET v2/planbuilder/custom-plan': (call) => {
      const plan = existing(call)
      const races = calendarOf(call)
        .planned()
        .filter(({ customPlanId, racePriority }) => customPlanId === plan.id && racePriority !== RacePriority.None)
      const stageEvents = stageRaces(store, call.member).filter(({ plannedActivityGroupId }) =>
        races.some((race) => race.plannedActivityGroupId === plannedActivityGroupId),
      )
      const isStage = (race: Row) =>
        stageEvents.some(({ plannedActivityGroupId }) => plannedActivityGroupId === race.plannedActivityGroupId)
      return {
        ...preview(store, blocksOf(store, plan.input)),
        phases: store
          .all('customPlanPhase', call.member)
          .filter(({ customPlanId }) => customPlanId === plan.id)
          .sort((a, b) => a.start.localeCompare(b.start)),
        input: plan.input,
        events: races.filter((race) => !isStage(race)),
        stageEvents: stageEvents.map((race) => stageRecord(race, races)),
      }
    },
    'PUT v2/planbuilder/custom-plan': update,
    'GET v2/planbuilder/ad-hoc-plan': (call) => {
      const { id, input } = adHoc(call, ({ plannedActivityGroupId }) => plannedActivityGroupId === call.query.plannedActivityGroupId)
      return { customPlanId: id, input }
    },
    'PUT v2/planbuilder/ad-hoc-plan': (call) => {
      const plan = adHoc(call, ({ id }) => id === call.query.customPlanId)
      const { id: customPlanId, plannedActivityGroupId } = plan
      const input = field(call.body, 'input')
      const calendar = calendarOf(call)
      const deleted = ofGroup(call, plannedActivityGroupId).map(({ id }) => id)
      const deletedAnnotations = calendar.removeGroup(plannedActivityGroupId, ({ typeId }) => timeOffAnnotations.includes(typeId))
      const ids = { customPlanId, plannedActivityGroupId }
      const { activities, annotations } = calendar.addPlan(catalogued(plan), sentDay(input.startDate), input.defaultTrainingDays, ids)
      store.write('customPlan', call.member, { ...existing(call), name: input.name, input })
      return { ...updated(activities, deleted, annotations, deletedAnnotations), customPlanId }
    },
    // Returns a ready-made training plan with the rides that are on the member's calendar for it now.
    'GET v2/plans/adapted-ad-hoc-plan/{id}': (call) => {
      const plan = adHoc(call, ({ adHocPlanId }) => adHocPlanId === Number(call.path.id))
      const workouts = ofGroup(call, plan.plannedActivityGroupId).map(({ workoutId, date }) => {
        const days = (Date.parse(date) - Date.parse(plan.start)) / 86_400_000
        return { workoutId, week: 1 + Math.floor(days / 7), dayOfWeek: days % 7 }
      })
      return { ...catalogued(plan), workouts }
    },
    'PUT v2/planbuilder/toggle-masters': update,
    'PUT v2/planbuilder/reapply-tri-masters-plan': update,
    'PUT v2/planbuilder/ftp-evaluation-mode': (call) => {
      store.write('customPlan', call.member, { ...existing(call), input: field(call.body, 'input') })
      return updated([])
    },
    'POST v2/planbuilder/custom-plan-name': (call) => {
      const plan = existing(call)
      const name = field(call.body, 'updatedName')
      store.write('customPlan', call.member, { ...plan, name, input: { ...plan.input, name } })
      const starts = store
        .all('annotation', call.member)
        .filter(({ typeId, data }) => typeId === AnnotationType.CustomPlanStart && data?.id === plan.id)
      return updated(
        [],
        [],
        starts.map((start) => store.write('annotation', call.member, { ...start, title: name })),
      )
    },
    'PUT v2/planbuilder/add-race': (call) => {
      const race = store.one('plannedActivity', call.member, call.query.plannedActivityId ?? '')
      const isNear = ({ adHocPlanId, start, end }: Row) =>
        adHocPlanId === null && race!.date >= start && race!.date <= addDays(end, extension)
      const plan =
        race &&
        store
          .all('customPlan', call.member)
          .filter(isNear)
          .sort((a, b) => b.start.localeCompare(a.start))[0]
      if (!plan) throw new Refusal(404, 'There is no custom plan at the time of this race')
      const { id, date, discipline, plannedActivityGroupId: stageEventId } = race
      const list = { [RacePriority.A]: 'aEvents', [RacePriority.B]: 'bEvents' }[race.racePriority as number] ?? 'cEvents'
      const others = (plan.input[list] ?? []).filter((other: Row) => other.id !== id)
      const input = { ...plan.input, [list]: [...others, { id, date, discipline, stageEventId }] }
      return apply(call, plan, { input, existingEvents: [race] })
    },
    'GET v2/planbuilder/existing-events': (call) => {
      const races = calendarOf(call)
        .planned(sentDay(call.query.startDate!))
        .filter(({ racePriority }) => racePriority !== RacePriority.None)
      const stages = stageRaces(store, call.member, sentDay(call.query.startDate!))
      const single = races.filter((race) => !stages.some((stage) => stage.plannedActivityGroupId === race.plannedActivityGroupId))
      return { events: single, stageEventModels: stages.map((stage) => stageRecord(stage, races)) }
    },
    'GET v2/planbuilder/existing-vacations': ({ member, query }) =>
      store
        .all('annotation', member, { start: sentDay(query.startDate!), end: '9999' })
        .filter(({ typeId }) => timeOffAnnotations.includes(typeId)),
    'GET v2/planbuilder/check-custom-plan-modification': () => ({ wouldDisableModification: false }),

    'GET v1/customplans/current': ({ member }) => asWritten(store.all('customPlan', member).map(({ input, ...plan }) => plan)),
    'GET v1/customplans/overlapping-plan': ({ member, query }) => {
      const start = sentDay(query.startDate!)
      const end = sentDay(query.endDate!)
      return { customPlanId: store.all('customPlan', member).find((plan) => plan.start <= end && plan.end >= start)?.id ?? null }
    },
    'PUT v1/customplans/{id}/skip/{days}': postpone,
    'PUT v1/customplans/{id}/adapt/multiple/{days}': postpone,
    'GET v1/customplans/history': () => [],
    'GET v1/customplans/{id}/history': () => [],
    'GET v1/customplans/{id}/history/{activity}': () => [],
  }
}

/** The answer to a change of a training plan, in the form that applications expect. */
export const updated = (activities: Row[], deleted: Row['id'][] = [], annotations: Row[] = [], deletedAnnotations: Row['id'][] = []) => ({
  activities: { addedOrModified: activities, deleted },
  annotations: { addedOrModified: annotations, deleted: deletedAnnotations },
})

const stageRaces = (store: Store, member: number, start = '0000') =>
  store.all('annotation', member, { start, end: '9999' }).filter(({ typeId }) => typeId === AnnotationType.StageRace)

const stageRecord = ({ data, plannedActivityGroupId }: Row, races: Row[]) => ({
  ...(camelCase(data) as object),
  plannedActivityGroupId,
  activities: races.filter((race) => race.plannedActivityGroupId === plannedActivityGroupId),
})
