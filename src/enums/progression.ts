/** The training zones, with the ids of the web service. `Missing` stands for a workout without a zone. */
export enum ProgressionId {
  Endurance = 33,
  Tempo = 16,
  SweetSpot = 84,
  Threshold = 83,
  VO2Max = 85,
  Anaerobic = 79,
  Sprint = 41,
  Missing = 1001,
}

/** The shape of a workout's efforts, such as ramps or bursts. Workouts refer to it by `profileId`. */
export enum WorkoutTypeCategory {
  Attacks = 1,
  SustainedPower = 2,
  FloatSets = 3,
  HardStarts = 4,
  Intervals = 5,
  MaxEfforts = 6,
  MixedIntervals = 7,
  OnOffs = 8,
  OverUnders = 9,
  Ramps = 11,
  Steps = 13,
  LongSuprathreshold = 14,
  Traditional = 16,
  WithBursts = 17,
}

/** How hard a workout is for the member. */
export enum WorkoutRecommendation {
  Unknown = 0,
  Productive = 1,
  Stretch = 2,
  Breakthrough = 3,
  'Not Recommended' = 4,
  Achievable = 5,
  Recovery = 6,
}

/** How a ride went, compared with its workout. Decides which survey the member gets after the ride. */
export enum WorkoutRecordMlClassificationType {
  Pass = 0,
  SuperPass = 1,
  Struggle = 2,
  CutShort = 3,
  Fail = 4,
  NotStarted = 5,
  OutsideWorkoutPass = 6,
  OutsideWorkoutFail = 7,
  OutsideRideAssociated = 8,
}

export enum CyclingProgressionLevelChangeReasonSimplified {
  Initial = 0,
  WorkoutOutcome = 1,
  FitnessAssessment = 2,
  ManualFtpChange = 3,
  AdminOverride = 4,
  TimeDecay = 5,
  FallbackLevelUpdate = 6,
  AiFtpDetection = 7,
}

export enum BiometricType {
  FtpChange = 17,
  FtpRecord = 18,
  WeightChange = 19,
  WeightRecord = 20,
  WattKgChange = 21,
  WattKgRecord = 22,
  ViewedAiFtpDetection = 23,
  OnboardingFtpDetectionUnviewed = 24,
  OnboardingFtpDetectionRejected = 25,
}
