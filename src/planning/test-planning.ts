import { DateTime, Duration } from 'luxon'
import type { CalendarRecurrenceRow, PlannedActivityRow } from '../db/tables/planning'
import { ActivityType, StressEstimateType } from '../enums/activity'
import { RacePriority, RecurrenceTemplateType, RecurType, WeekDays } from '../enums/calendar'
import { OpenType, PlannedActivityStatus } from '../enums/planning'

/** For tests: a planned hour of cycling on 5 March 2024. `others` are fields that differ from that. */
export const plannedRow = (id: string, others: Partial<PlannedActivityRow> = {}): PlannedActivityRow => ({
  id,
  actualDistance: null,
  actualDuration: null,
  actualNotes: null,
  actualStressEstimateType: null,
  actualStressEstimateValue: null,
  created: DateTime.utc(2024, 3, 1),
  creatorId: 7,
  date: DateTime.utc(2024, 3, 5),
  distance: null,
  duration: Duration.fromObject({ hours: 1 }),
  groupWorkoutRoomId: null,
  isManualComplete: false,
  memberId: 7,
  name: `Plan ${id}`,
  notes: null,
  openType: OpenType.None,
  plannedActivityGroupId: null,
  racePriority: RacePriority.None,
  stressEstimateType: StressEstimateType.Tss,
  stressEstimateValue: 60,
  timeOfDay: null,
  type: ActivityType.Cycling,
  updated: DateTime.utc(2024, 3, 1),
  workoutId: null,
  workoutRecordId: null,
  originalWorkoutId: null,
  discipline: null,
  customPlanId: null,
  originalDayOfWeek: null,
  isRecoveryWeek: false,
  recommendationReason: null,
  adaptationReason: null,
  status: PlannedActivityStatus.Revealed,
  ...others,
})

/** For tests: an activity that is repeated every Tuesday from 5 March 2024 on. `others` are fields that differ from that. */
export const seriesRow = (id: string, others: Partial<CalendarRecurrenceRow> = {}): CalendarRecurrenceRow => ({
  id,
  created: DateTime.utc(2024, 3, 1),
  creatorId: 7,
  dataTemplate: { MemberId: 7, Name: 'Tuesdays', Type: ActivityType.Cycling, Duration: 3600 },
  endDate: null,
  excludedIndices: [],
  memberId: 7,
  modifierId: null,
  occurrences: null,
  recurEvery: 1,
  recurType: RecurType.Weekly,
  startDate: DateTime.utc(2024, 3, 5),
  templateType: RecurrenceTemplateType.PlannedActivity,
  updated: DateTime.utc(2024, 3, 1),
  weekDays: WeekDays.Tuesday,
  ...others,
})
