import type { ActivityMetricType, ActivityType, StressEstimateType } from '../../enums/activity'
import type { CustomPlanDiscipline, RacePriority, RecurrenceTemplateType, RecurType, WeekDays } from '../../enums/calendar'
import type { AdaptationReason, OpenType, PlannedActivityStatus, RecommendationReason } from '../../enums/planning'
import type { ExternalService } from '../../enums/services'
import { boolean, duration, json, moment, number, type Row, table, text } from '../shapes'

export const plannedActivityMetric = table('PlannedActivityMetric', {
  id: number.key,
  plannedActivityId: text,
  type: number.as<ActivityMetricType>(),
  value: number,
  parameters: text.orNull,
  created: moment,
  updated: moment,
})
export type PlannedActivityMetricRow = Row<typeof plannedActivityMetric>

export const plannedActivity = table('PlannedActivity', {
  id: text.key,
  actualDistance: number.orNull,
  actualDuration: duration.orNull,
  actualNotes: text.orNull,
  actualStressEstimateType: number.as<StressEstimateType>().orNull,
  actualStressEstimateValue: number.orNull,
  created: moment,
  creatorId: number,
  date: moment,
  distance: number.orNull,
  duration,
  groupWorkoutRoomId: text.orNull,
  isManualComplete: boolean,
  memberId: number,
  name: text,
  notes: text.orNull,
  openType: number.as<OpenType>(),
  plannedActivityGroupId: text.orNull,
  racePriority: number.as<RacePriority>(),
  stressEstimateType: number.as<StressEstimateType>(),
  stressEstimateValue: number,
  /** The time since midnight. */
  timeOfDay: duration.orNull,
  type: number.as<ActivityType>(),
  updated: moment,
  workoutId: number.orNull,
  workoutRecordId: text.orNull,
  originalWorkoutId: number.orNull,
  discipline: number.as<CustomPlanDiscipline>().orNull,
  customPlanId: text.orNull,
  originalDayOfWeek: number.orNull,
  isRecoveryWeek: boolean,
  recommendationReason: number.as<RecommendationReason>().orNull,
  adaptationReason: number.as<AdaptationReason>().orNull,
  status: number.as<PlannedActivityStatus>(),
})
export type PlannedActivityRow = Row<typeof plannedActivity>

/** Series of planned activities or calendar annotations that repeat, each with the rule by which it repeats. */
export const calendarRecurrence = table('CalendarRecurrence', {
  id: text.key,
  created: moment,
  creatorId: number,
  /** The planned activity or annotation that the series repeats, in the web service's JSON format. */
  dataTemplate: json.as<Record<string, any>>(),
  endDate: moment.orNull,
  /** The numbers of the repetitions that were removed from the series. */
  excludedIndices: json.as<number[]>(),
  memberId: number,
  modifierId: number.orNull,
  occurrences: number.orNull,
  recurEvery: number,
  recurType: number.as<RecurType>(),
  startDate: moment,
  templateType: number.as<RecurrenceTemplateType>(),
  updated: moment,
  weekDays: number.as<WeekDays>(),
})
export type CalendarRecurrenceRow = Row<typeof calendarRecurrence>

/** The results of sending planned workouts to the calendar of another company's service. */
export const externalWorkoutSyncRecord = table('ExternalWorkoutSyncRecord', {
  id: number.key,
  calendarRecurrenceId: text.orNull,
  externalId: text.orNull,
  memberId: number,
  plannedActivityId: text.orNull,
  providerType: number.as<ExternalService>(),
  scheduledDate: moment,
  syncSuccess: boolean,
  updated: moment,
  workoutId: number,
})

export const externalWorkoutLedgerItem = table('ExternalWorkoutLedgerItem', {
  id: text.key,
  memberId: number,
  calendarRecurrenceId: text.orNull,
  date: moment,
  plannedActivityId: text.orNull,
  state: number,
  updated: moment,
})
