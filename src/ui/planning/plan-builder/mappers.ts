import { type DateTime, Duration } from 'luxon'
import type { WebRecord } from '../../../api/endpoints/planning/calendar-changes'
import type { PlannedActivityRow } from '../../../db/tables/planning'
import { duration as clockTime, into, readRecord, same, type WebFields } from '../../../domain/web-records/fields'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { CustomPlanDiscipline } from '../../../enums/calendar'
import { OpenType } from '../../../enums/planning'
import { triathlonLegs } from '../../../planning/disciplines'
import { type PlanBuilderInput, planInputFromRecord } from '../../../planning/plans'
import { day, plannedActivityFields } from '../../../planning/web-records'
import { plannedTss } from '../intensity-input'
import { PlanEventModel, type RaceValues } from '../races/plan-event'
import type { RaceSurroundings } from '../races/race-model'
import { StageEventModel } from '../races/stage-event'
import type { PlanBlock, PlanOptions, PlanWeek } from './preview'
import { type PlanTemplateItem, type PlanTemplateWeek, type TemplateWorkout, WeekStats, WeekTemplate, weekdays } from './week-stats'

// Converts what the web service returns about training plans to the classes that screens use.

type Answer = Readonly<Record<string, any>>

/** Returns the data with which a race is validated, such as the plan's first day. `isTri` must be true for a triathlon. */
export type RaceFrame = (isTri: boolean) => RaceSurroundings

export interface PlanPreview {
  planWeeks: readonly PlanWeek[]
  planOptions: PlanOptions
  description: string
}

/** A training plan on the calendar, with everything that the member entered to build it. */
export interface CustomPlan extends PlanPreview {
  phases: readonly PlanBlock[] | null
  planBuilderInput: PlanBuilderInput | null
  events: readonly PlanEventModel[]
  stageEvents: readonly StageEventModel[]
}

export const previewFrom = ({ Weeks, PlanOptions, Description }: Answer): PlanPreview => ({
  planWeeks: (Weeks ?? []).map(weekFrom),
  planOptions: PlanOptions ?? {},
  description: Description ?? '',
})

export const planInputFrom = (record: Answer | null | undefined): PlanBuilderInput | null => (record ? planInputFromRecord(record) : null)

export const customPlanFrom = (answer: Answer, races: RaceFrame): CustomPlan => ({
  ...previewFrom(answer),
  phases: answer.Phases?.map((phase: Answer) => readRecord<PlanBlock>(blockFields, phase) as PlanBlock) ?? null,
  planBuilderInput: planInputFrom(answer.Input),
  events: (answer.Events ?? []).map((event: WebRecord) => eventFrom(event, races)),
  stageEvents: (answer.StageEvents ?? []).map((race: Answer) => stageRaceFrom(race, races)),
})

/** Creates the form data of a race from what the web service has stored. */
export const eventFrom = (record: WebRecord, races: RaceFrame) => new PlanEventModel(races(false), raceValuesFrom(record))

function raceValuesFrom(record: WebRecord): RaceValues {
  const event = readRecord<PlannedActivityRow>(plannedActivityFields, record) as PlannedActivityRow
  const { stressEstimateType, stressEstimateValue, duration, actualStressEstimateType, actualStressEstimateValue, actualDuration } = event
  const actualTss =
    actualStressEstimateType === StressEstimateType.Uir
      ? loadOf(actualStressEstimateType, actualStressEstimateValue ?? stressEstimateValue, actualDuration ?? duration)
      : actualStressEstimateValue
  return {
    ...event,
    notes: event.notes ?? '',
    existingEvent: true,
    tss: loadOf(stressEstimateType, stressEstimateValue, duration),
    actualTss: actualStressEstimateType === null ? null : actualTss,
  }
}

/** Creates the form data of a stage race or a triathlon from what the web service has stored. */
export function stageRaceFrom(record: Answer, races: RaceFrame): StageEventModel {
  const { IsTri: isTri, TargetDiscipline, Duration: seconds, Activities } = record
  const { UNSPECIFIED_EVENT_TYPE_ALT, RollingRoadRace } = CustomPlanDiscipline
  return new StageEventModel(races(isTri), {
    id: record.PlannedActivityGroupId,
    name: record.Name,
    notes: record.Notes ?? '',
    racePriority: record.RacePriority,
    discipline: isTri ? TargetDiscipline : UNSPECIFIED_EVENT_TYPE_ALT,
    targetDiscipline: isTri ? RollingRoadRace : TargetDiscipline,
    date: day.read!(record.StartDate) as DateTime,
    duration: seconds ? Duration.fromObject({ seconds }) : null,
    stressEstimateType: record.StressEstimateType,
    stressEstimateValue: record.StressEstimateValue,
    existingEvent: true,
    events: (Activities ?? []).map(raceValuesFrom).sort(inOrder),
  })
}

/** Sorts the stages of a stage race by date, and the legs of a triathlon in race order. The web service returns them in any order. */
const inOrder = (one: RaceValues, other: RaceValues) =>
  +(one.date ?? 0) - +(other.date ?? 0) || triathlonLegs.indexOf(one.type!) - triathlonLegs.indexOf(other.type!)

const loadOf = (type: StressEstimateType | null, value: number, duration: Duration | null) =>
  type === StressEstimateType.Uir ? plannedTss(value, duration ?? Duration.fromMillis(0)) : value

const blockFields: WebFields = { Id: same, CustomPlanId: same, Volume: same, PlanId: same, PlanName: same, Start: day, End: day }

const weekFrom = (record: Answer, index: number): PlanWeek =>
  new WeekStats(
    record.PlanId,
    templateWeekFrom(record.Week),
    new WeekTemplate(record.Template.Phase, record.Template.WeekNumber),
    record.PlanName,
    day.read!(record.WeekOf) as DateTime,
    index + 1,
    record.IsRecoveryWeek,
    record.IsMasters,
    record.IsPolarized,
  )

function templateWeekFrom(week: Answer): PlanTemplateWeek {
  const days = weekdays.map((weekday) => [weekday, (week[weekday[0]!.toUpperCase() + weekday.slice(1)] ?? []).map(itemFrom)])
  return { id: week.Id, name: week.Name, tips: week.Tips, description: week.Description, ...Object.fromEntries(days) }
}

const itemFrom = ({ Type, TimeOfDay, OpenType: openType, PlanSettingDay, Workout }: Answer): PlanTemplateItem => ({
  type: Type,
  timeOfDay: TimeOfDay ? (clockTime.read!(TimeOfDay) as Duration) : null,
  openType: openType ?? OpenType.None,
  planSettingDayOfWeek: PlanSettingDay?.DayOfWeek,
  workout: workoutFrom(Workout),
})

function workoutFrom(record: Answer): TemplateWorkout {
  const unit = record.ActivityType === ActivityType.Cycling ? 'minutes' : 'seconds'
  const duration = Duration.fromObject({ [unit]: record.Duration ?? 0 })
  return { ...(readRecord<TemplateWorkout>(workoutFields, record) as TemplateWorkout), duration }
}

const workoutFields: WebFields = {
  Id: same,
  Name: same,
  Description: same,
  ActivityType: same,
  TSS: into('tss'),
  IntensityFactor: { read: (percent) => percent / 100 },
  IntensityRating: same,
  NormalizedPower: same,
  Kj: into('kJ'),
  Distance: same,
  Progression: same,
  IsOutside: same,
}
