import { randomUUID } from 'node:crypto'
import { AnnotationType, RacePriority, timeOffAnnotations } from '../../src/enums/calendar'
import { addDays, Calendar, changeSet, sentDay, todayOf } from './calendar'
import { newNumber } from './metrics'
import { blocksOf, preview, weeksOf, workoutsOf } from './plan-weeks'
import { asWritten, type Call, field, pascalCase, Refusal, type Resources } from './resource'
import { everybody, type Row, type Store } from './store'
import type { Switches } from './switches'

enum AdaptationType {
  None,
  MissedWorkouts,
}

/** Plans made for a member: those of the catalogue, repeated until the day of the goal. */
export function planResources(store: Store, switches: () => Switches, now: () => number): Resources {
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

  /** Puts the plan with its events on the calendar, in place of what it had there. */
  const schedule = (call: Call, customPlanId: Row['id'], plannedActivityGroupId: string) => {
    const { input, activities = [], stageEvents = [] } = call.body
    const { member } = call
    const calendar = calendarOf(call)
    const before = ofGroup(call, plannedActivityGroupId)
    const deletedAnnotations = calendar.removeGroup(plannedActivityGroupId, ({ typeId }) => timeOffAnnotations.includes(typeId))
    const ids = { customPlanId, plannedActivityGroupId }
    const blocks = blocksOf(store, input)
    const annotate = (typeId: AnnotationType, date: string, weeks: number, title: string, data: object | null = null) =>
      calendar.annotate(typeId, date, weeks * 7, { title, data, plannedActivityGroupId })

    const planned = blocks.flatMap((block) =>
      weeksOf(block).flatMap(({ weekOf, week, isRecoveryWeek }) =>
        workoutsOf(block, week).map(({ workoutId, day }) =>
          calendar.planWorkout(workoutId, addDays(weekOf, day), { ...ids, isRecoveryWeek }),
        ),
      ),
    )
    const annotations = [
      annotate(AnnotationType.CustomPlanStart, blocks[0]!.start, 1, input.name, { id: customPlanId }),
      ...blocks.map((block) =>
        annotate(AnnotationType.CustomPlanBlock, block.start, block.weeks, block.plan.name, { id: customPlanId, start: block.start }),
      ),
    ]
    for (const { phase, volume, start, weeks, plan: followed } of blocks) {
      const end = addDays(start, weeks * 7 - 1)
      store.write('customPlanPhase', member, {
        id: newNumber(),
        type: phase,
        volume,
        start,
        end,
        planId: followed.id,
        planName: followed.name,
        ...ids,
      })
    }
    const races = activities.map((event: object) => calendar.save(event, { customPlanId }))
    for (const race of stageEvents) {
      const { plannedActivityGroupId: groupId, startDate, endDate, name } = race
      const days = (Date.parse(endDate) - Date.parse(startDate)) / 86_400_000 + 1
      const { activities: stages, ...data } = race
      // A race is kept in the form in which it was sent, whichever form its annotation is asked for.
      annotations.push(
        calendar.annotate(AnnotationType.StageRace, startDate, days, {
          title: name,
          data: pascalCase(data),
          plannedActivityGroupId: groupId,
        }),
      )
      races.push(...stages.map((stage: object) => calendar.save(stage, { customPlanId, plannedActivityGroupId: groupId })))
    }

    const { name, discipline, experienceLevel, defaultVolume: volume } = input
    const last = blocks.at(-1)!
    const span = { start: blocks[0]!.start, end: addDays(last.start, last.weeks * 7 - 1) }
    const record = { name, discipline, experienceLevel, volume, ...span, autoUpdateApplied: false, adHocPlanId: null, input }
    store.write('customPlan', member, { ...record, id: customPlanId, plannedActivityGroupId })
    return { activities: [...planned, ...races], deleted: before.map(({ id }) => id), annotations, deletedAnnotations }
  }
  const update = (call: Call) => {
    const plan = existing(call)
    const { activities, deleted, annotations, deletedAnnotations } = schedule(call, plan.id, plan.plannedActivityGroupId)
    return { ...updated(activities, deleted, annotations, deletedAnnotations), customPlanId: plan.id }
  }
  /** Plans that the member took from the catalogue as they are. */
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
  /** In this scene the next ride of the plan is to become an easy one. */
  const proposal = (call: Call): Row[] => {
    if (switches().scene !== 'adapt-plan') return []
    const next = calendarOf(call)
      .planned(todayOf(store, call.member, now()))
      .sort((a, b) => a.date.localeCompare(b.date))
      .find(({ customPlanId, workoutId }) => customPlanId && workoutId !== easyWorkout)
    const workout = store.one('workout', call.member, easyWorkout)!
    const { name, duration, tss } = workout
    return next ? [{ ...next, workoutId: easyWorkout, name, duration, stressEstimateValue: tss }] : []
  }

  return {
    'POST v2/planbuilder/preview': ({ body }) => preview(store, blocksOf(store, body)),
    'GET v2/planbuilder/recommended-volume': () => 1,
    'POST v2/planbuilder/custom-plan': (call) => {
      field(call.body, 'input')
      const id = randomUUID()
      const { activities, annotations } = schedule(call, id, randomUUID())
      return { ...changeSet(activities, annotations), customPlanId: id }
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
    // The plan of the catalogue with the rides that the member's calendar has for it now.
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
      const plan = store.all('customPlan', call.member).find(({ start, end }) => race && race.date >= start && race.date <= end)
      if (!race || !plan) throw new Refusal(404, 'There is no custom plan at the time of this race')
      return { ...updated([store.write('plannedActivity', call.member, { ...race, customPlanId: plan.id })]), customPlanId: plan.id }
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
      const [start, end] = [sentDay(query.startDate!), sentDay(query.endDate!)]
      return { customPlanId: store.all('customPlan', member).find((plan) => plan.start <= end && plan.end >= start)?.id ?? null }
    },
    'PUT v1/customplans/{id}/skip/{days}': postpone,
    'PUT v1/customplans/{id}/adapt/multiple/{days}': postpone,
    'PUT v1/customplans/{id}/adapt': (call) =>
      updated(proposal(call).map((activity) => store.write('plannedActivity', call.member, activity))),
    'GET v1/customplans/{id}/adapt/overview': (call) => ({ ...updated(proposal(call)), phaseEndDate: null }),
    'GET v1/customplans/adapt/status': (call) => {
      const activities = proposal(call)
      return {
        ...updated(activities),
        customPlanId: activities[0]?.customPlanId ?? null,
        adaptationType: activities.length ? AdaptationType.MissedWorkouts : AdaptationType.None,
        pendingActivities: activities.map(({ id }) => id),
        phaseEndDate: null,
        deletedPlannedActivitiesRampTestDays: [],
      }
    },
    'GET v1/customplans/adapt/new-status': () => null,
    'PUT v1/customplans/adapt/dismiss': () => updated([]),
    'POST v1/customplans/accept-rpe-adaptation': (call) => {
      const activity = store.one('plannedActivity', call.member, field(call.body, 'updatedPlannedActivityId'))
      const workout = store.one('workout', call.member, field(call.body, 'replacementWorkoutId'))
      if (!activity || !workout) throw new Refusal(404, 'There is no such planned activity or workout')
      store.write('plannedActivity', call.member, { ...activity, workoutId: workout.id, name: workout.name, duration: workout.duration })
    },
    'GET v1/customplans/history': () => [],
    'GET v1/customplans/{id}/history': () => [],
    'GET v1/customplans/{id}/history/{activity}': () => [],
  }
}

const easyWorkout = 2101

/** How clients get the changes of a plan. */
const updated = (activities: Row[], deleted: Row['id'][] = [], annotations: Row[] = [], deletedAnnotations: Row['id'][] = []) => ({
  activities: { addedOrModified: activities, deleted },
  annotations: { addedOrModified: annotations, deleted: deletedAnnotations },
})

const stageRaces = (store: Store, member: number, start = '0000') =>
  store.all('annotation', member, { start, end: '9999' }).filter(({ typeId }) => typeId === AnnotationType.StageRace)

const stageRecord = ({ data, plannedActivityGroupId }: Row, races: Row[]) => ({
  ...data,
  plannedActivityGroupId,
  activities: races.filter((race) => race.plannedActivityGroupId === plannedActivityGroupId),
})
