/** What an answer of the survey after a ride says. */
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

/** A level in the zone that is its id. */
export interface LevelProjection {
  id: number
  value: number
}

/** An answer as the web service offers it for one ride. */
export interface SurveyElementStub {
  elementId: number
  kind: PerceivedEffort
  text: string
  /** What the answer would make of the member's levels, under the ids of the zones. */
  projections?: LevelProjection[]
  /** How hard the workout was in each zone, if the answer is right. */
  keyLevelProjections?: LevelProjection[]
  /** The reasons to choose from next. */
  children?: SurveyElementStub[]
}

/** The others are reasons. */
export const isEffortRating = (kind: PerceivedEffort): boolean => kind >= PerceivedEffort.Easy && kind <= PerceivedEffort.MaximumEffort

/** For `sort`: as members see the answers. Those that aren't shown stay where they are. */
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
