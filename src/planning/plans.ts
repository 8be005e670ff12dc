import type { DateTime } from 'luxon'
import { modelOf, type PlainModel } from '../db/model'
import { customPlanPhase, type PlanCategoryRow, plan } from '../db/tables/plans'
import { utcDateOnly } from '../domain/helpers/dates'
import { camelCase, readRecord, same, type WebField, type WebFields } from '../domain/web-records/fields'
import type { ActivityType } from '../enums/activity'
import type { CustomPlanDiscipline } from '../enums/calendar'
import type { OpenType } from '../enums/planning'
import type { Vacation } from './annotations'
import { day, eventToRecord, type PlannedEvent, type StageRace, stageRaceToRecord } from './web-records'

export class PlanEntity extends modelOf(plan) {
  declare readonly planCategory?: PlainModel<PlanCategoryRow> | null
}

export class CustomPlanPhaseEntity extends modelOf(customPlanPhase) {
  declare readonly plan?: PlanEntity | null

  get planName(): string | undefined {
    return this.plan?.name
  }
}

/** A training plan of the member, from its first to its last day. */
export interface PlanPhase {
  id: string
  name: string
  start: DateTime
  end: DateTime
  discipline: CustomPlanDiscipline
  experienceLevel: number
  volume: number
  plannedActivityGroupId: string
  autoUpdateApplied: boolean
  /** Number of the plan in the catalogue, if the member took it from there without changes. Otherwise null. */
  adHocPlanId: number | null
}

/** Fields of a training plan in the web service's list of plans. */
export const planPhaseFields: WebFields = {
  id: same,
  name: same,
  start: day,
  end: day,
  discipline: same,
  experienceLevel: same,
  volume: same,
  plannedActivityGroupId: same,
  autoUpdateApplied: same,
  adHocPlanId: same,
}

export const plansFromRecords = (records: readonly Readonly<Record<string, any>>[]): PlanPhase[] =>
  records.map((record) => readRecord<PlanPhase>(planPhaseFields, record) as PlanPhase)

/** Of these training plans, those that end on the given day or later. */
export const plansFrom = (today: DateTime, plans: readonly PlanPhase[]): PlanPhase[] => plans.filter(({ end }) => end >= today)

/** A setting of a training plan, such as the hours per week, that has another value than usual between two days. */
export interface PlanChange<T = number> {
  start: DateTime
  end: DateTime
  change: T
}

/** What kind of training the member can do on a weekday, and for how long. */
export interface TrainingSlot {
  activityType: ActivityType
  day: number
  useOutsideAlternatives: boolean
  timeOfDay: string | null
  preferredDuration: number | null
  openType: OpenType
}

/** Training slots by weekday. */
export type TrainingWeek = TrainingSlot[][]

/** The member's choices on the form for a new training plan. The web service makes the plan from them. */
export interface PlanBuilderInput {
  name: string
  startDate: DateTime
  /** The day on which the plan ends, if it doesn't prepare for a race. Null for plans with a race. */
  noGoalEvents: { end: DateTime | null } | null
  aEvents: unknown[]
  bEvents: unknown[]
  cEvents: unknown[]
  useOpeners: boolean
  vacations: Vacation[]
  discipline: CustomPlanDiscipline
  goalDiscipline: CustomPlanDiscipline | null
  experienceLevel: number
  defaultVolume: number
  volumeChanges: PlanChange[]
  defaultTrainingDays: TrainingWeek | null
  trainingDayChanges: PlanChange<TrainingWeek | null>[]
  planChanges: PlanChange[]
  ftpEvaluationMode: number | null
  adHocPlanId: number | null
  useMastersPlan: boolean
}

export const planInputFromRecord = (record: Readonly<Record<string, any>>): PlanBuilderInput =>
  ({ ...missing, ...readRecord<PlanBuilderInput>(inputFields, record) }) as PlanBuilderInput

/**
 * Converts the member's choices for a training plan to the web service's format. The field names stay the same, and converting twice makes
 * no difference.
 */
export const planInputToRecord = (input: PlanBuilderInput) => ({
  ...input,
  startDate: utcDateOnly(input.startDate),
  noGoalEvents: input.noGoalEvents?.end ? { end: utcDateOnly(input.noGoalEvents.end) } : input.noGoalEvents,
  vacations: input.vacations.map((vacation) => ({
    ...vacation,
    startDate: utcDateOnly(vacation.startDate),
    endDate: vacation.endDate && utcDateOnly(vacation.endDate),
  })),
  volumeChanges: input.volumeChanges.map(changeToRecord),
  trainingDayChanges: input.trainingDayChanges.map(changeToRecord),
  planChanges: input.planChanges.map(changeToRecord),
})

/** Races for which a training plan prepares the member: new ones, and those that are on the calendar already. */
export interface PlanRaces {
  events: readonly PlannedEvent[]
  stageRaces: readonly StageRace[]
  existingEvents: readonly PlannedEvent[]
  existingStageRaces: readonly StageRace[]
}

/** The request with which the web service is asked to make a training plan. */
export function planToRecord(input: PlanBuilderInput, races: Partial<PlanRaces>, memberId: number, now: DateTime) {
  const events = (list: readonly PlannedEvent[] = []) => list.map((event) => eventToRecord(event, memberId, now))
  const stageRaces = (list: readonly StageRace[] = []) => list.map((race) => stageRaceToRecord(race, memberId, now))
  return {
    input: planInputToRecord(input),
    activities: events(races.events),
    stageEvents: stageRaces(races.stageRaces),
    existingStageEvents: stageRaces(races.existingStageRaces),
    existingEvents: events(races.existingEvents),
  }
}

/**
 * Changed settings of a training plan, by their first day in seconds since 1970. If two begin on the same day, the later one in the list
 * counts.
 */
export const planChangesByStart = <T>(changes: readonly PlanChange<T>[]): Map<number, PlanChange<T>> =>
  new Map(changes.map((change) => [change.start.toSeconds(), change]))

const missing = { noGoalEvents: null, vacations: [], volumeChanges: [], defaultTrainingDays: null, trainingDayChanges: [], planChanges: [] }

const changeToRecord = <T>({ start, end, change }: PlanChange<T>) => ({ start: utcDateOnly(start), end: utcDateOnly(end), change })

const vacationFields: WebFields = {
  Id: same,
  AdaptAroundVacation: same,
  ColorId: same,
  Description: same,
  EndDate: day,
  StartDate: day,
  Title: same,
  TypeId: same,
}

const listOf = (read: (item: any) => unknown): WebField => ({ read: (items: unknown[] | null) => (items ?? []).map(read) })
const changesTo = (change: WebField = same) =>
  listOf(({ Start, End, Change }) => ({ start: day.read!(Start), end: day.read!(End), change: change.read!(Change ?? null) }))
const withSmallLetters = (record: object) => Object.fromEntries(Object.entries(record).map(([key, value]) => [camelCase(key), value]))
const trainingWeek: WebField = {
  read: (week: object[][] | null) => week?.map((slots) => slots.map(withSmallLetters)) ?? null,
}

const inputFields: WebFields = {
  AEvents: same,
  AdHocPlanId: same,
  BEvents: same,
  CEvents: same,
  DefaultTrainingDays: trainingWeek,
  DefaultVolume: same,
  Discipline: same,
  ExperienceLevel: same,
  FtpEvaluationMode: same,
  GoalDiscipline: same,
  Name: same,
  NoGoalEvents: { read: (plan) => plan && { end: day.read!(plan.End) ?? null } },
  PlanChanges: changesTo(),
  StartDate: day,
  TrainingDayChanges: changesTo(trainingWeek),
  UseMastersPlan: same,
  UseOpeners: same,
  Vacations: listOf((vacation) => ({ endDate: null, ...readRecord<Vacation>(vacationFields, vacation), isExisting: true })),
  VolumeChanges: changesTo(),
}
