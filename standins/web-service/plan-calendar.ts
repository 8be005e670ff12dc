import { AnnotationType, timeOffAnnotations } from '../../src/enums/calendar'
import { addDays, type Calendar } from './calendar'
import { newNumber } from './metrics'
import { blocksOf, type PlanInput, weeksOf, workoutsOf } from './plan-weeks'
import { pascalCase } from './resource'
import type { Row, Store } from './store'

/** What the plan builder sends: its answers, new races, and those that are on the calendar. */
export interface BuiltPlan {
  input: PlanInput
  activities?: object[]
  existingEvents?: object[]
  stageEvents?: any[]
}

interface PlanIds {
  customPlanId: Row['id']
  plannedActivityGroupId: string
}

/** Puts a plan with its events on the calendar, in place of what it had there. */
export function schedulePlan(store: Store, calendar: Calendar, plan: BuiltPlan, ids: PlanIds) {
  const { input, activities = [], existingEvents = [], stageEvents = [] } = plan
  const { member } = calendar
  const { customPlanId, plannedActivityGroupId } = ids
  const before = calendar.planned().filter((activity) => activity.plannedActivityGroupId === plannedActivityGroupId)
  const deletedAnnotations = calendar.removeGroup(plannedActivityGroupId, ({ typeId }) => timeOffAnnotations.includes(typeId))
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
    const details = { type: phase, volume, start, end, planId: followed.id, planName: followed.name }
    store.write('customPlanPhase', member, { id: newNumber(), ...details, ...ids })
  }
  const races = [...activities, ...existingEvents].map((event) => calendar.save(event, { customPlanId }))
  for (const race of stageEvents) {
    const { plannedActivityGroupId: groupId, startDate, endDate, name } = race
    const days = (Date.parse(endDate) - Date.parse(startDate)) / 86_400_000 + 1
    const { activities: stages, ...data } = race
    // A race is kept in the form in which it was sent, whichever form its annotation is asked for.
    const details = { title: name, data: pascalCase(data), plannedActivityGroupId: groupId }
    annotations.push(calendar.annotate(AnnotationType.StageRace, startDate, days, details))
    races.push(...stages.map((stage: object) => calendar.save(stage, { customPlanId, plannedActivityGroupId: groupId })))
  }

  const { name, discipline, experienceLevel, defaultVolume: volume } = input
  const last = blocks.at(-1)!
  const span = { start: blocks[0]!.start, end: addDays(last.start, last.weeks * 7 - 1) }
  const record = { name, discipline, experienceLevel, volume, ...span, autoUpdateApplied: false, adHocPlanId: null, input }
  store.write('customPlan', member, { ...record, id: customPlanId, plannedActivityGroupId })
  return { activities: [...planned, ...races], deleted: before.map(({ id }) => id), annotations, deletedAnnotations }
}
