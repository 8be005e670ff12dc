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
