import { Duration } from 'luxon'
import { ActivityType } from '../../src/enums/activity'
import { OpenType } from '../../src/enums/planning'
import { addDays, chosenDay, mondayOf, sentDay, type TrainingDays } from './calendar'
import { field, Refusal } from './resource'
import { everybody, type Row, type Store } from './store'

/** What the plan builder sends, as far as the plan depends on it here. */
export interface PlanInput {
  name: string
  startDate: string
  noGoalEvents: { end: string | null } | null
  aEvents: { date: string }[]
  discipline: number
  experienceLevel: number
  defaultVolume: number | null
  volumeChanges: BlockChange<number>[]
  planChanges: BlockChange<number>[]
  defaultTrainingDays: TrainingDays
  trainingDayChanges: BlockChange<TrainingDays>[]
  useMastersPlan: boolean
  /** The plan of the catalogue that the member chose in place of the builder's. */
  adHocPlanId?: number | null
}
interface BlockChange<T> {
  start: string
  change: T
}

/** Four weeks that follow one plan of the catalogue. */
export interface Block {
  start: string
  weeks: number
  phase: Phase
  volume: number
  plan: Row
  trainingDays: TrainingDays
}

enum Phase {
  Base1,
  Base2,
  Build,
  Specialty,
}

const blockWeeks = 4
const longestPlan = 52
/** The catalogue's plans for a phase, with few rides a week and with more. */
const plansOfPhase = { [Phase.Base1]: [101, 102], [Phase.Base2]: [101, 102], [Phase.Build]: [201, 202], [Phase.Specialty]: [201, 202] }
const mastersPlan = 401
const polarizedPlan = 252

/** The plan that the builder's answers lead to: one block of four weeks after the other, up to the goal. */
export function blocksOf(store: Store, input: PlanInput): Block[] {
  const start = mondayOf(sentDay(field(input, 'startDate')))
  const races = (input.aEvents ?? []).map(({ date }) => date).sort()
  const goal = (input.noGoalEvents ? input.noGoalEvents.end : races.at(-1)) ?? addDays(start, 12 * 7 - 1)
  const length = Math.min(longestPlan, Math.max(1, Math.ceil((Date.parse(goal) - Date.parse(start) + 1) / (7 * 86_400_000))))
  return Array.from({ length: Math.ceil(length / blockWeeks) }, (_, index) => {
    const blockStart = addDays(start, index * blockWeeks * 7)
    const changeOf = <T>(changes: BlockChange<T>[] | undefined) => changes?.find((change) => sentDay(change.start) === blockStart)?.change
    const phase: Phase = Math.min(index, Phase.Specialty)
    const volume = changeOf(input.volumeChanges) ?? input.defaultVolume ?? 1
    const planId =
      changeOf(input.planChanges) ?? input.adHocPlanId ?? (input.useMastersPlan ? mastersPlan : plansOfPhase[phase][volume > 1 ? 1 : 0]!)
    const plan = store.one('plan', everybody, planId)
    if (!plan) throw new Refusal(400, `There is no plan ${planId}`)
    const weeks = Math.min(blockWeeks, length - index * blockWeeks)
    return { start: blockStart, weeks, phase, volume, plan, trainingDays: changeOf(input.trainingDayChanges) ?? input.defaultTrainingDays }
  })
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

const weekdays = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']

/** What the plan builder shows before the plan is on the calendar. */
export function preview(store: Store, blocks: Block[]) {
  const item = (workoutId: number, planDay: number) => {
    const { id, name, description, duration, tss, intensityFactor } = store.one('workout', everybody, workoutId)!
    const activityType = ActivityType.Cycling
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
    const workout = { id, name, description, activityType, isOutside: false, progression: null, ...figures }
    return { type: 0, timeOfDay: null, openType: OpenType.None, planSettingDay: { dayOfWeek: planDay }, workout }
  }
  const weeks = blocks.flatMap((block) =>
    weeksOf(block).map(({ week, weekOf, isRecoveryWeek }) => {
      const { id, name, tips, description } = { id: block.plan.weeks[week].planWeekId, ...block.plan.weeks[week] }
      const workouts = workoutsOf(block, week)
      const days = weekdays.map((weekday, index) => [
        weekday,
        workouts.filter(({ day }) => day === index).map(({ workoutId, planDay }) => item(workoutId, planDay)),
      ])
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
  return { weeks, planOptions: {}, description: 'Four weeks after four weeks, the last of each four easier than the others.' }
}
