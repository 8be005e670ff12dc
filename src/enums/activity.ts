/** The sport of a ride, an activity or a planned activity. `Rest` marks a planned rest day. */
export enum ActivityType {
  Unknown = 0,
  Cycling = 1,
  Running = 2,
  Swimming = 3,
  Other = 4,
  Walking = 6,
  Hiking = 7,
  StrengthTraining = 8,
  Skiing = 9,
  Golf = 10,
  Rowing = 11,
  Yoga = 12,
  StandUpPaddleBoarding = 13,
  Kayaking = 14,
  Transition = 16,
  Rest = 32767,
}

/** The kinds of metrics that a completed or planned activity has. */
export enum ActivityMetricType {
  Unknown = 0,
  PowerTss = 1,
  ManualTss = 2,
  ETss = 3,
  AvgSpeed = 4,
  ActiveDuration = 5,
  WorkingSetsCore = 6,
  WorkingSetsFullBody = 7,
  WorkingSetsLowerBody = 8,
  WorkingSetsUpperBody = 9,
  RunningTicks = 10,
  WalkingTicks = 11,
  PoolLength = 12,
  PoolLengthUnit = 13,
  Duration = 99,
  Distance = 100,
  TimeInCoasting = 200,
  TimeInActiveRecovery = 201,
  TimeInEndurance = 202,
  TimeInTempo = 203,
  TimeInSweetSpot = 204,
  TimeInThreshold = 205,
  TimeInVo2Max = 206,
  TimeInAnaerobic = 207,
  RecommendationSettingsMaxFailRate = 210,
  RecommendationSettingsEasy = 211,
  RecommendationSettingsModerate = 212,
  RecommendationSettingsHard = 213,
  RecommendationSettingsVeryHard = 214,
  RecommendationSettingsAllOut = 215,
  RecommendationSettingsFailed = 216,
  RecommendationSettingsModelCommitDate = 217,
  ProviderRpeValue = 218,
  RecommendationPredictionEasy = 219,
  RecommendationPredictionModerate = 220,
  RecommendationPredictionHard = 221,
  RecommendationPredictionVeryHard = 222,
  RecommendationPredictionAllOut = 223,
  RecommendationPredictionFailed = 224,
}

/** How a stress value is expressed: a training stress score, a perceived effort from 1 to 10, or a score estimated from heart rate. */
export enum StressEstimateType {
  None = 0,
  Tss = 1,
  Uir = 2,
  ETss = 3,
}

/** How far the web service has processed a completed activity. */
export enum ActivityProcessingStage {
  Created = 0,
  PersonalRecordsCreated = 1,
  Deleted = 2,
}

/** The kinds of workout in the catalogue, with the ids of the web service. */
export enum WorkoutType {
  Standard = 774,
  RaceSimulation = 775,
  Test = 776,
  Zirurerazu = 804,
  Warmup = 807,
  FreeRide = 808,
  Custom = 809,
  Outside = 810,
  Opener = 811,
  ActiveRecovery = 812,
}

/** Kinds of additional facts that can be stored with an activity, each as a text. */
export enum ActivityKey {
  ExcludeMlClassificationProcessing = 1,
  ExcludePauseDataProcessing = 2,
  ExternalActivitySport = 3,
  ExternalActivitySubSport = 4,
  ExternalActivitySportNames = 5,
  ExternalActivitySessionIndex = 6,
  ExternalActivityHasGpsData = 7,
}
