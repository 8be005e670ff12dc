/** Answers of the survey after a ride: ratings of the effort, and reasons. */
export enum PerceivedEffort {
  None = 0,
  Easy = 1,
  Moderate = 2,
  Hard = 3,
  VeryHard = 4,
  MaximumEffort = 5,
  Time = 6,
  Intensity = 7,
  Fatigue = 8,
  Nutrition = 9,
  Sleep = 10,
  Stress = 11,
  Sick = 12,
  Injured = 13,
  DeviceIssue = 14,
  Other = 15,
  DidNotPass = 16,
  DidNotStruggle = 17,
  TooEasy = 18,
}

/** Level in one zone. `id` is the zone's `ProgressionId`. */
export interface LevelProjection {
  id: number
  value: number
}

/** An answer that the web service offers for a ride. */
export interface SurveyElementStub {
  elementId: number
  kind: PerceivedEffort
  text: string
  /** Levels that the member would have after this answer, by zone. */
  projections?: LevelProjection[]
  /** Levels that the workout would have if this answer is right, by zone. */
  keyLevelProjections?: LevelProjection[]
  /** Reasons that the member can choose after this answer. */
  children?: SurveyElementStub[]
}

/** True for ratings of the effort. All other kinds are reasons. */
export const isEffortRating = (kind: PerceivedEffort): boolean => kind >= PerceivedEffort.Easy && kind <= PerceivedEffort.MaximumEffort

/** Comparator that sorts answers in the order of the survey. Answers that aren't shown keep their places. */
export function surveyOptionOrder(a: { kind: PerceivedEffort }, b: { kind: PerceivedEffort }): number {
  const first = displayOrder.indexOf(a.kind)
  const second = displayOrder.indexOf(b.kind)
  return first === -1 || second === -1 ? 0 : first - second
}

export const sortByKind = <T extends { kind: PerceivedEffort }>(options: readonly T[]): T[] => options.toSorted((a, b) => a.kind - b.kind)

const displayOrder = [
  PerceivedEffort.Easy,
  PerceivedEffort.Moderate,
  PerceivedEffort.Hard,
  PerceivedEffort.VeryHard,
  PerceivedEffort.MaximumEffort,
  PerceivedEffort.Time,
  PerceivedEffort.Intensity,
  PerceivedEffort.TooEasy,
  PerceivedEffort.Fatigue,
  PerceivedEffort.Nutrition,
  PerceivedEffort.Sleep,
  PerceivedEffort.Stress,
  PerceivedEffort.Sick,
  PerceivedEffort.Injured,
  PerceivedEffort.DeviceIssue,
  PerceivedEffort.Other,
  PerceivedEffort.DidNotPass,
  PerceivedEffort.DidNotStruggle,
]
