/** How much training a day bears. */
export enum DayColor {
  Green = 0,
  Yellow = 1,
  /** Rest, or something very easy. */
  Red = 2,
}

/** What the web service would adapt a plan to. */
export enum AdaptationType {
  None = 0,
  MissedWorkouts = 1,
  RebuildPlan = 2,
}

/** What the newer model has to say about the next workout. */
export enum RpeModelAnswer {
  /** A workout was hidden so far, and there's a better one to show in its place. */
  RpeReveal = 0,
  /** The member may take another workout. */
  RpeAdaptation = 1,
}

/** How a workout compares with the one that would suit the member best today. */
export enum RelativeComparison {
  None = 0,
  TooHard = 1,
  TooEasy = 2,
  Close = 3,
  Ideal = 4,
}

/** Whether workouts could be compared, or why not. */
export enum ComparisonStatus {
  Success = 0,
  Failure = 1,
  InvalidNotFound = 2,
  InvalidDob = 3,
  InvalidFtp = 4,
  InvalidWeightKg = 5,
  InvalidNoRecentActivities = 6,
  InvalidWorkoutMissingProgressionId = 7,
  InvalidSprintWorkout = 8,
  InvalidWorkoutMissingProfileId = 9,
}
