/** Why a workout was chosen for a planned activity or a ride, by the web service or by the member. */
export enum RecommendationReason {
  WorkoutMissingFromCache = 0,
  IgnoredWorkoutDoNotAdapt = 1,
  NoTargetDifficulties = 2,
  NoCandidateWorkouts = 3,
  NoWorkoutsMatchingTargetDifficulties = 4,
  OriginalWorkoutInTopThree = 5,
  BestMatch = 6,
  RedDayRecovery = 7,
  WorkoutMissingPrimaryLevel = 8,
  NoMemberProgressionLevel = 9,
  RecoveryWeek = 10,
  NoCandidatesForTargetDuration = 11,
  NoCandidatesAboveAchievableFloor = 12,
  DeltaTooHighDoNotAdapt = 13,
  NullPlanSettingDay = 14,
  WorkoutNotFound = 15,
  YellowDayAchievable = 16,
  YellowDayRecovery = 17,
  RedDayOriginalWorkout = 18,
  RedDayRest = 19,
  FatigueResponseDay0 = 20,
  FatigueResponseDay1 = 21,
  FatigueResponseDay2 = 22,
  Unknown = 23,
  YellowDayEndurance = 24,
  YellowDayNoWorkoutsEasyEnough = 25,
  Opener = 26,
  PlanAdaptationRpe = 27,
  RpeModelFailure = 28,
  PedalpickLegacy = 29,
  PedalpickRpe = 30,
  Alternate = 31,
  WorkoutComparison = 32,
  WorkoutOfTheDayPlan = 33,
  WorkoutOfTheDayRpe = 34,
  StockPlanWorkout = 35,
  RpeYellowDay = 36,
  AthleteSelected = 37,
}

/** Why a planned activity was changed from the original plan. */
export enum AdaptationReason {
  YellowDay = 0,
  RedDay = 1,
  Repeat = 2,
  HighIntensity = 3,
  YellowDayForceRest = 4,
  AiFailedFallback = 5,
  AiFailedHard = 6,
  AiFailedHardAiFtp = 7,
}

/** Whether the member can see a planned activity yet. */
export enum PlannedActivityStatus {
  Revealed = 0,
  RevealedUnnotified = 1,
  Hidden = 2,
  NoExternalSync = 4,
}

/** The kind of a planned ride without a structured workout. */
export enum OpenType {
  None = 0,
  GroupRide = 1,
  SoloRide = 2,
  ZwiftRace = 3,
}

/** Ways to do a planned ride: with a workout, in the application or outside, or without a workout. */
export enum RideType {
  GFIndoor = 0,
  GFOutdoor = 1,
  SoloRide = 2,
  GroupRide = 3,
  ZwiftRace = 4,
}

/** The kinds of plans and events that group planned activities. */
export enum PlanKind {
  Plan = 0,
  CustomPlan = 1,
  StageEvent = 2,
  TriathlonEvent = 3,
}

/** How hard a day of a plan is. */
export enum DayIntensity {
  None = 'None',
  Easy = 'Easy',
  Moderate = 'Moderate',
  Difficult = 'Difficult',
  EasyRide = 'EasyRide',
  Endurance = 'Endurance',
  HardIntervals = 'HardIntervals',
  HardRide = 'HardRide',
}

/** The phases of a training plan. Their numbers aren't their order: `Base3` was added last. */
export enum TrainingPhase {
  Base1 = 0,
  Base2 = 1,
  Build = 2,
  Specialty = 3,
  Base3 = 4,
}

/** The kinds of workout in a plan. An opener is a short workout that prepares the legs for a race. */
export enum PlanItemType {
  PlanWorkout = 0,
  Opener = 1,
}

/** How a plan determines the member's FTP: from their rides, or with tests. */
export enum FtpEvaluationMode {
  Automatic = 0,
  Testing = 1,
}

/** How much experience in training members say that they have. */
export enum ExperienceLevel {
  Low = 1,
  Mid = 2,
  High = 3,
  New = 4,
}
