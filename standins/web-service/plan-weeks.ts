import { Duration } from 'luxon'
import { ActivityType } from '../../src/enums/activity'
import { triathlons } from '../../src/enums/calendar'
import { OpenType, PlanItemType } from '../../src/enums/planning'
import { addDays, chosenDay, mondayOf, sentDay, type TrainingDays } from './calendar'
import { field, Refusal } from './resource'
import { everybody, type Row, type Store } from './store'
import { zoneWorkouts } from './zone-workouts'

/** The member's answers in the application's plan builder, as far as they influence the training plan here. */
export interface PlanInput {
  name: string
  startDate: string
  noGoalEvents: { end: string | null } | null
  aEvents: PlanRace[]
  bEvents?: PlanRace[]
  cEvents?: PlanRace[]
  vacations?: { startDate: string; endDate: string }[]
  discipline: number
  experienceLevel: number
  defaultVolume: number | null
  volumeChanges: BlockChange<number>[]
  planChanges: BlockChange<number>[]
  defaultTrainingDays: TrainingDays
  trainingDayChanges: BlockChange<TrainingDays>[]
  useMastersPlan: boolean
  /** Id of the ready-made training plan that the member chose instead of a custom one. */
  adHocPlanId?: number | null
}
export interface PlanRace {
  id?: Row['id']
  date: string
  discipline?: number | null
  stageEventId?: string | null
}
interface BlockChange<T> {
  start: string
  end?: string
  change: T
}

/** A part of a training plan: four weeks, which are copied from the same ready-made plan. */
export interface Block {
  start: string
  weeks: number
  phase: Phase
  volume: number
  plan: Row
  trainingDays: TrainingDays
  isTriathlon: boolean
}

enum Phase {
  Base1,
  Base2,
  Build,
  Specialty,
}

const blockWeeks = 4
const longestPlan = 52
/** For so many days after the end of a training plan, a race can still be added to the plan. */
export const extension = 4 * 7
/** Ids of the ready-made plans for each phase of a training plan: first the one with few rides a week, then the one with more. */
const plansOfPhase = { [Phase.Base1]: [101, 102], [Phase.Base2]: [101, 102], [Phase.Build]: [201, 202], [Phase.Specialty]: [201, 202] }
const mastersPlan = 401
const polarizedPlan = 252

/** Builds the training plan that follows from the member's answers. It has parts of four weeks up to the day of the goal. */
export function blocksOf(store: Store, input: PlanInput): Block[] {
  refuseOtherTimes(input)
  const start = mondayOf(sentDay(field(input, 'startDate')))
  const daysOf = (...lists: (PlanRace[] | undefined)[]) => lists.flatMap((races) => races?.map(({ date }) => date) ?? []).sort()
  const lastGoal = daysOf(input.aEvents).at(-1)
  const soonAfter =
    lastGoal && daysOf(input.bEvents, input.cEvents).findLast((day) => day > lastGoal && day <= addDays(lastGoal, extension))
  const goal = (input.noGoalEvents ? input.noGoalEvents.end : (soonAfter ?? lastGoal)) ?? addDays(start, 12 * 7 - 1)
  const length = Math.min(longestPlan, Math.max(1, Math.ceil((Date.parse(goal) - Date.parse(start) + 1) / (7 * 86_400_000))))
  return Array.from({ length: Math.ceil(length / blockWeeks) }, (_, index) => {
    const blockStart = addDays(start, index * blockWeeks * 7)
    // A change of the training plan applies to all parts that begin between the change's first and last day. That can be several parts, as
    // applications show all parts of the last phase as a single one.
    const isMeant = ({ start: first, end: last = first }: BlockChange<unknown>) =>
      sentDay(first) <= blockStart && blockStart <= sentDay(last)
    const changeOf = <T>(changes: BlockChange<T>[] | undefined) => changes?.find(isMeant)?.change
    const phase: Phase = Math.min(index, Phase.Specialty)
    const volume = changeOf(input.volumeChanges) ?? input.defaultVolume ?? 1
    const planId =
      changeOf(input.planChanges) ?? input.adHocPlanId ?? (input.useMastersPlan ? mastersPlan : plansOfPhase[phase][volume > 1 ? 1 : 0]!)
    const plan = store.one('plan', everybody, planId)
    if (!plan) throw new Refusal(400, `There is no plan ${planId}`)
    const weeks = Math.min(blockWeeks, length - index * blockWeeks)
    const trainingDays = changeOf(input.trainingDayChanges) ?? input.defaultTrainingDays
    const isTriathlon = triathlons.includes(input.discipline)
    return { start: blockStart, weeks, phase, volume, plan: volume > 2 ? withLongerRides(store, plan) : plan, trainingDays, isTriathlon }
  })
}

/**
 * Refuses days that aren't sent as midnight in UTC. Otherwise an application's mistake with time zones would only show for members in some
 * zones.
 */
function refuseOtherTimes({ aEvents, bEvents, cEvents, noGoalEvents, vacations, ...changes }: PlanInput) {
  const { volumeChanges, planChanges, trainingDayChanges } = changes
  const races = [aEvents, bEvents, cEvents].flatMap((events) => events ?? []).map(({ date }) => date)
  const timeOff = (vacations ?? []).flatMap(({ startDate, endDate }) => [startDate, endDate])
  const blocks = [volumeChanges, planChanges, trainingDayChanges].flatMap((list: BlockChange<unknown>[] | undefined) => list ?? [])
  for (const day of [...races, ...timeOff, noGoalEvents?.end, ...blocks.flatMap(({ start, end }) => [start, end])]) if (day) sentDay(day)
}

/** Replaces each workout of a training plan with the next longer one of the same training zone. */
function withLongerRides(store: Store, plan: Row): Row {
  const minutes = ({ duration }: Row) => Duration.fromISO(duration).as('minutes')
  const longer = (workoutId: number) => {
    const workout = store.one('workout', everybody, workoutId)!
    const others = workout.progressionId ? zoneWorkouts(store, workout.progressionId) : []
    return others.sort((a, b) => minutes(a) - minutes(b)).find((other) => minutes(other) > minutes(workout))?.id ?? workoutId
  }
  return { ...plan, workouts: plan.workouts.map((day: { workoutId: number }) => ({ ...day, workoutId: longer(day.workoutId) })) }
}

export const weeksOf = ({ start, weeks }: Block) =>
  Array.from({ length: weeks }, (_, week) => ({ week, weekOf: addDays(start, week * 7), isRecoveryWeek: week === blockWeeks - 1 }))

export const workoutsOf = ({ plan, trainingDays }: Block, week: number): { workoutId: number; planDay: number; day: number }[] =>
  plan.workouts
    .filter((workout: { week: number }) => workout.week === week + 1)
    .map(({ workoutId, dayOfWeek }: { workoutId: number; dayOfWeek: number }) => ({
      workoutId,
      planDay: dayOfWeek,
      day: chosenDay(dayOfWeek, trainingDays),
    }))

/**
 * Activities besides the rides in a week of a plan for a triathlon: two runs and two swims, in metres and minutes. They grow with the
 * number of the week, and with how much the member wants to train.
 */
export function otherSportsOf({ isTriathlon, trainingDays, volume }: Block, week: number): OtherTraining[] {
  const share = (week === blockWeeks - 1 ? 0.6 : 1 + week * 0.1) * (1 + (volume - 1) * 0.25)
  const { Running, Swimming } = ActivityType
  const trainings = [
    { planDay: 0, type: Swimming, name: 'Technique in the Pool', seconds: 2400, distance: 1500, rating: 4 },
    { planDay: 2, type: Running, name: 'Easy Run', seconds: 2400, distance: 6000, rating: 3 },
    { planDay: 4, type: Swimming, name: 'Long Swim', seconds: 3000, distance: 2000, rating: 5 },
    { planDay: 6, type: Running, name: 'Run with Strides', seconds: 3000, distance: 8000, rating: 6 },
  ]
  return isTriathlon
    ? trainings.map((training) => ({
        ...training,
        day: chosenDay(training.planDay, trainingDays, training.type),
        seconds: Math.round((training.seconds * share) / 300) * 300,
        distance: Math.round((training.distance * share) / 100) * 100,
      }))
    : []
}
interface OtherTraining {
  type: ActivityType
  name: string
  planDay: number
  day: number
  seconds: number
  distance: number
  rating: number
}

const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']

/** The preview of a training plan that the plan builder shows before the plan is put on the calendar. */
export function preview(store: Store, blocks: Block[]) {
  const item = (workoutId: number, planDay: number) => {
    const { id, name, description, duration, tss, intensityFactor } = store.one('workout', everybody, workoutId)!
    const minutes = Duration.fromISO(duration).as('minutes')
    const figures = {
      duration: minutes,
      tSS: tss,
      intensityFactor: intensityFactor * 100,
      normalizedPower: 0,
      kj: 0,
      distance: 0,
      intensityRating: 0,
    }
    return planItem(planDay, { id, name, description, activityType: ActivityType.Cycling, ...figures })
  }
  const weeks = blocks.flatMap((block) =>
    weeksOf(block).map(({ week, weekOf, isRecoveryWeek }) => {
      const { id, name, tips, description } = { id: block.plan.weeks[week].planWeekId, ...block.plan.weeks[week] }
      const planned = [
        ...workoutsOf(block, week).map(({ workoutId, planDay, day }) => ({ day, item: item(workoutId, planDay) })),
        ...otherSportsOf(block, week).map(({ day, planDay, type: activityType, name, seconds, distance, rating }) => {
          const figures = { duration: seconds, distance, intensityRating: rating, tSS: Math.round(seconds / 60), intensityFactor: 0 }
          return { day, item: planItem(planDay, { id: 0, name, description: '', activityType, normalizedPower: 0, kj: 0, ...figures }) }
        }),
      ]
      const days = weekdays.map((weekday, index) => [weekday, planned.filter(({ day }) => day === index).map(({ item }) => item)])
      return {
        planId: block.plan.id,
        planName: block.plan.name,
        weekOf,
        isRecoveryWeek,
        isMasters: block.plan.id === mastersPlan,
        isPolarized: block.plan.id === polarizedPlan,
        template: { phase: block.phase, weekNumber: week },
        week: { id, name, tips, description, ...Object.fromEntries(days) },
      }
    }),
  )
  const optionsOf = ({ phase }: Block) =>
    plansOfPhase[phase].map((planId) => {
      const { id, name, description } = store.one('plan', everybody, planId)!
      return { id, name, description }
    })
  return {
    weeks,
    planOptions: Object.fromEntries(blocks.map((block) => [block.plan.id, optionsOf(block)])),
    description: 'Four weeks after four weeks, the last of each four easier than the others.',
  }
}

/** An activity in the preview of a training plan. The duration of rides is in minutes, that of everything else in seconds. */
const planItem = (planDay: number, workout: object) => ({
  type: PlanItemType.PlanWorkout,
  timeOfDay: null,
  openType: OpenType.None,
  planSettingDay: { dayOfWeek: planDay },
  workout: { isOutside: false, progression: null, ...workout },
})
