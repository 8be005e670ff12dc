/** How much training the member can take on a day. */
export enum DayColor {
  Green = 0,
  Yellow = 1,
  /** The member should rest or ride very easily. */
  Red = 2,
}

/** Why the web service suggests adapting a plan. */
export enum AdaptationType {
  None = 0,
  MissedWorkouts = 1,
  RebuildPlan = 2,
}

/** What the web service suggests about the member's next workout, if it chooses workouts by the newer of its two models. */
export enum RpeModelAnswer {
  /** The next workout was hidden from the member so far. A better one takes its place and is shown. */
  RpeReveal = 0,
  /** Offers the member another workout. */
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

/** Whether two workouts could be compared, or why not. */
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
