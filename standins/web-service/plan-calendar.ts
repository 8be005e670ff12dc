import { ActivityType, StressEstimateType } from '../../src/enums/activity'
import { AnnotationType, RacePriority, timeOffAnnotations } from '../../src/enums/calendar'
import { addDays, type Calendar } from './calendar'
import { durationText } from './durations'
import { newNumber } from './metrics'
import { blocksOf, otherSportsOf, type PlanInput, type PlanRace, weeksOf, workoutsOf } from './plan-weeks'
import { pascalCase } from './resource'
import type { Row, Store } from './store'

/**
 * A training plan as the application's plan builder sends it: the member's answers, new races, and races that are already on the calendar.
 */
export interface BuiltPlan {
  input: PlanInput
  activities?: any[]
  stageEvents?: any[]
  existingEvents?: any[]
  existingStageEvents?: any[]
}

interface PlanIds {
  customPlanId: Row['id']
  plannedActivityGroupId: string
}

/** Puts a training plan with its races on the calendar, in place of the activities that the plan had there before. */
export function schedulePlan(store: Store, calendar: Calendar, plan: BuiltPlan, ids: PlanIds) {
  const { activities = [], existingEvents = [], stageEvents = [], existingStageEvents = [] } = plan
  const { member } = calendar
  const { customPlanId, plannedActivityGroupId } = ids
  const input = followRaces(store, member, plan)
  const before = calendar.planned().filter((activity) => activity.plannedActivityGroupId === plannedActivityGroupId)
  const done = before.filter(({ workoutRecordId, isManualComplete }) => workoutRecordId || isManualComplete)
  const deletedAnnotations = calendar.removeGroup(plannedActivityGroupId, ({ typeId }) => timeOffAnnotations.includes(typeId))
  const blocks = blocksOf(store, input)
  const annotate = (typeId: AnnotationType, date: string, weeks: number, title: string, data: object | null = null) =>
    calendar.annotate(typeId, date, weeks * 7, { title, data, plannedActivityGroupId })

  const isOpen = (date: string, type = ActivityType.Cycling) => !done.some((activity) => activity.date === date && activity.type === type)
  const planned = blocks.flatMap((block) =>
    weeksOf(block).flatMap(({ weekOf, week, isRecoveryWeek }) => {
      const rides = workoutsOf(block, week).map(({ workoutId, day }) => ({ workoutId, date: addDays(weekOf, day) }))
      const others = otherSportsOf(block, week).map(({ type, name, day, seconds, distance, rating }) => {
        const stress = { stressEstimateType: StressEstimateType.Uir, stressEstimateValue: rating }
        return { date: addDays(weekOf, day), type, details: { type, name, distance, duration: durationText(seconds), ...stress } }
      })
      const ofPlan = { ...ids, isRecoveryWeek }
      return [
        ...rides.filter(({ date }) => isOpen(date)).map(({ workoutId, date }) => calendar.planWorkout(workoutId, date, ofPlan)),
        ...others.filter(({ date, type }) => isOpen(date, type)).map(({ date, details }) => calendar.plan(date, { ...details, ...ofPlan })),
      ]
    }),
  )
  for (const activity of done) planned.push(store.write('plannedActivity', member, activity))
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
  const races = activities.map((event) => calendar.save(event, { customPlanId }))
  // Races that were on the calendar before the training plan become part of it, and are otherwise unchanged.
  for (const { id } of [...existingEvents, ...existingStageEvents.flatMap(({ activities: stages }) => stages)]) {
    const stored = store.one('plannedActivity', member, id)
    if (stored) races.push(store.write('plannedActivity', member, { ...stored, customPlanId }))
  }
  for (const race of stageEvents) {
    const { plannedActivityGroupId: groupId, activities: stages } = race
    annotations.push(annotateStageRace(store, calendar, race))
    races.push(...stages.map((stage: object) => calendar.save(stage, { customPlanId, plannedActivityGroupId: groupId })))
  }

  const { name, discipline, experienceLevel, defaultVolume: volume } = input
  const last = blocks.at(-1)!
  const span = { start: blocks[0]!.start, end: addDays(last.start, last.weeks * 7 - 1) }
  const record = { name, discipline, experienceLevel, volume, ...span, autoUpdateApplied: false, adHocPlanId: null, input }
  store.write('customPlan', member, { ...record, id: customPlanId, plannedActivityGroupId })
  return {
    activities: [...planned, ...races],
    deleted: before.filter((activity) => !done.includes(activity)).map(({ id }) => id),
    annotations,
    deletedAnnotations,
  }
}

/**
 * Updates the list of races for which the training plan is made. Those on the calendar may have been moved, changed or deleted since the
 * plan was built, so their current state counts. New ones are sent with the plan.
 */
function followRaces(store: Store, member: number, { input, activities = [], stageEvents = [] }: BuiltPlan): PlanInput {
  const added = [...activities, ...stageEvents.flatMap(({ activities: stages }) => stages)].map(({ id }) => id)
  const races = [input.aEvents, input.bEvents, input.cEvents].flatMap((events, at) =>
    (events ?? []).flatMap((race): { race: PlanRace; priority: RacePriority }[] => {
      const priority = RacePriority.A - at
      if (race.id === undefined || added.includes(race.id)) return [{ race, priority }]
      const stored = store.one('plannedActivity', member, race.id)
      return stored ? [{ race: { ...race, date: stored.date, discipline: stored.discipline }, priority: stored.racePriority }] : []
    }),
  )
  const of = (wanted: RacePriority) => races.filter(({ priority }) => priority === wanted).map(({ race }) => race)
  return { ...input, aEvents: of(RacePriority.A), bEvents: of(RacePriority.B), cEvents: of(RacePriority.C) }
}

interface StageRaceSent {
  plannedActivityGroupId: string
  name: string
  startDate: string
  endDate: string
  activities: object[]
  [field: string]: unknown
}

/** Adds a note to the calendar that joins the stages of a race over several days. */
export function annotateStageRace(store: Store, calendar: Calendar, { activities: _, ...data }: StageRaceSent): Row {
  const { plannedActivityGroupId, startDate, endDate, name } = data
  const days = (Date.parse(endDate) - Date.parse(startDate)) / 86_400_000 + 1
  const isKnown = (row: Row) => row.typeId === AnnotationType.StageRace && row.plannedActivityGroupId === plannedActivityGroupId
  const known = store.all('annotation', calendar.member).find(isKnown)
  // The race is stored with capitalised field names, as applications send it, whichever case a later request asks for.
  const details = { title: name, data: pascalCase(data), plannedActivityGroupId, ...(known && { id: known.id }) }
  return calendar.annotate(AnnotationType.StageRace, startDate, days, details)
}
