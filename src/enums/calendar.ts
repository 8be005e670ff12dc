/** The priority of an event, such as a race. Training plans lead up to events of priority A. */
export enum RacePriority {
  None = 0,
  C = 1,
  B = 2,
  A = 3,
}

/** The kinds of calendar entry that can repeat. */
export enum RecurrenceTemplateType {
  PlannedActivity = 0,
  Annotation = 1,
}

/** How often a calendar entry repeats. `Custom` is a flag, combined with `Daily`, `Weekly` or `Monthly`. */
export enum RecurType {
  NoRepeat = 0,
  Daily = 1,
  Weekly = 2,
  Monthly = 4,
  Custom = 8,
  CustomDaily = 9,
  CustomWeekly = 10,
  CustomMonthly = 12,
}

/** Which days change when the member edits a repeating calendar entry. */
export enum RecurrenceEditScope {
  New = 0,
  ThisOnly = 1,
  ThisAndFuture = 2,
  EndSeries = 3,
}

/** Weekdays as bit flags: Monday and Thursday together are 9. */
export enum WeekDays {
  None = 0,
  Monday = 1,
  Tuesday = 2,
  Wednesday = 4,
  Thursday = 8,
  Friday = 16,
  Saturday = 32,
  Sunday = 64,
}

export enum DayOfWeek {
  Monday = 0,
  Tuesday = 1,
  Wednesday = 2,
  Thursday = 3,
  Friday = 4,
  Saturday = 5,
  Sunday = 6,
}

/**
 * The discipline of an event (0 to 16) or the kind of a custom plan (17 to 47). `DISPLAY_ONLY_STAGE_RACE` is the overview entry of a stage
 * race, which is never ridden.
 */
export enum CustomPlanDiscipline {
  DISPLAY_ONLY_STAGE_RACE = -3,
  UNSPECIFIED_EVENT_TYPE = -2,
  UNSPECIFIED_EVENT_TYPE_ALT = -1,
  ClimbingRoadRace = 0,
  RollingRoadRace = 1,
  TimeTrial = 2,
  Criterium = 3,
  GranFondo = 4,
  Cyclocross = 5,
  SprintTriathlon = 6,
  OlympicTriathlon = 7,
  HalfDistanceTriathlon = 8,
  FullDistanceTriathlon = 9,
  OffRoadTriathlon = 10,
  CrossCountryOlympic = 11,
  CrossCountryMarathon = 12,
  ShortTrack = 13,
  Gravity = 14,
  Enduro = 15,
  Gravel = 16,
  AdHocPlan = 17,
  RoadFtp = 18,
  RoadClimbing = 19,
  RoadEndurance = 20,
  RoadGroupRides = 21,
  RoadGeneralFitness = 22,
  RoadMaintainFitness = 23,
  GravelFtp = 24,
  GravelClimbing = 25,
  GravelEndurance = 26,
  GravelGroupRides = 27,
  GravelGeneralFitness = 28,
  GravelMaintainFitness = 29,
  MtbFtp = 30,
  MtbClimbing = 31,
  MtbEndurance = 32,
  MtbGroupRides = 33,
  MtbGeneralFitness = 34,
  MtbMaintainFitness = 35,
  CxFtp = 36,
  CxClimbing = 37,
  CxEndurance = 38,
  CxGroupRides = 39,
  CxGeneralFitness = 40,
  CxMaintainFitness = 41,
  ZwiftFtp = 42,
  ZwiftClimbing = 43,
  ZwiftEndurance = 44,
  ZwiftRaces = 45,
  ZwiftGeneralFitness = 46,
  ZwiftMaintainFitness = 47,
}

export enum AnnotationType {
  Note = 1,
  Sickness = 2,
  Injury = 3,
  TimeOff = 4,
  StageRace = 5,
  CustomPlanStart = 6,
  CustomPlanWeek = 7,
  CustomPlanBlock = 8,
  PlanStart = 9,
  PlanWeek = 10,
}

/** Kinds of calendar note for days on which the member doesn't train. */
export const timeOffAnnotations: readonly AnnotationType[] = [AnnotationType.Sickness, AnnotationType.Injury, AnnotationType.TimeOff]

export const triathlons: readonly CustomPlanDiscipline[] = [
  CustomPlanDiscipline.SprintTriathlon,
  CustomPlanDiscipline.OlympicTriathlon,
  CustomPlanDiscipline.HalfDistanceTriathlon,
  CustomPlanDiscipline.FullDistanceTriathlon,
  CustomPlanDiscipline.OffRoadTriathlon,
]

/** Kinds of calendar note that a training plan or a stage race adds by itself. */
export const planAnnotations: readonly AnnotationType[] = [
  AnnotationType.PlanWeek,
  AnnotationType.PlanStart,
  AnnotationType.StageRace,
  AnnotationType.CustomPlanStart,
  AnnotationType.CustomPlanWeek,
  AnnotationType.CustomPlanBlock,
]

export const planStartAnnotations: readonly AnnotationType[] = [
  AnnotationType.PlanStart,
  AnnotationType.CustomPlanStart,
  AnnotationType.StageRace,
]

/** Colours of new calendar notes, by the kind of note. */
export enum AnnotationColorId {
  Note = 1,
  Sickness = 9,
  Injury = 17,
  TimeOff = 25,
  StageRace = 33,
}
