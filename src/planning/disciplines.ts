import { ActivityType } from '../enums/activity'
import { CustomPlanDiscipline, triathlons } from '../enums/calendar'
import { disciplineMessages as names } from './messages'
import type { PlannedActivity } from './planned-activity'

export enum DisciplineCategory {
  RoadRacing = 0,
  OffRoad = 1,
  Triathlon = 2,
  Other = 3,
}

export const disciplineCategories: readonly { category: DisciplineCategory; name: string; canBeTarget: boolean }[] = [
  { category: DisciplineCategory.RoadRacing, name: names.roadRacing, canBeTarget: true },
  { category: DisciplineCategory.OffRoad, name: names.offRoad, canBeTarget: true },
  { category: DisciplineCategory.Triathlon, name: names.triathlon, canBeTarget: false },
  { category: DisciplineCategory.Other, name: names.other, canBeTarget: false },
]

/** A kind of event that members can put on their calendar, such as a road race. Its `name` is in English and must be translated. */
export interface EventKind {
  category: DisciplineCategory
  discipline: CustomPlanDiscipline
  name: string
}

const { RoadRacing, OffRoad, Triathlon, Other } = DisciplineCategory
const kind = (category: DisciplineCategory, discipline: CustomPlanDiscipline, name: string): EventKind => ({ category, discipline, name })

export const eventKinds: readonly EventKind[] = [
  kind(RoadRacing, CustomPlanDiscipline.ClimbingRoadRace, names.climbingRoadRace),
  kind(RoadRacing, CustomPlanDiscipline.Criterium, names.criterium),
  kind(RoadRacing, CustomPlanDiscipline.GranFondo, names.granFondo),
  kind(RoadRacing, CustomPlanDiscipline.RollingRoadRace, names.rollingRoadRace),
  kind(RoadRacing, CustomPlanDiscipline.TimeTrial, names.timeTrial),
  kind(OffRoad, CustomPlanDiscipline.Enduro, names.enduro),
  kind(OffRoad, CustomPlanDiscipline.CrossCountryMarathon, names.crossCountryMarathon),
  kind(OffRoad, CustomPlanDiscipline.CrossCountryOlympic, names.crossCountryOlympic),
  kind(OffRoad, CustomPlanDiscipline.Cyclocross, names.cyclocross),
  kind(OffRoad, CustomPlanDiscipline.Gravel, names.gravel),
  kind(OffRoad, CustomPlanDiscipline.Gravity, names.gravity),
  kind(OffRoad, CustomPlanDiscipline.ShortTrack, names.shortTrack),
  kind(Triathlon, CustomPlanDiscipline.FullDistanceTriathlon, names.fullDistanceTriathlon),
  kind(Triathlon, CustomPlanDiscipline.HalfDistanceTriathlon, names.halfDistanceTriathlon),
  kind(Triathlon, CustomPlanDiscipline.OffRoadTriathlon, names.offRoadTriathlon),
  kind(Triathlon, CustomPlanDiscipline.OlympicTriathlon, names.olympicTriathlon),
  kind(Triathlon, CustomPlanDiscipline.SprintTriathlon, names.sprintTriathlon),
  kind(Other, CustomPlanDiscipline.DISPLAY_ONLY_STAGE_RACE, names.stageRace),
]

export const isTriathlon = (discipline: CustomPlanDiscipline): boolean => triathlons.includes(discipline)

/** Usual distance in metres of the swim, ride or run in this kind of triathlon. */
export function standardDistance(discipline: CustomPlanDiscipline, activityType: ActivityType): number {
  const distances = triathlonDistances[discipline]
  if (!distances) throw new Error(`Discipline ${discipline} isn't a kind of Triathlon!`)
  const distance = distances[triathlonLegs.indexOf(activityType)]
  if (distance === undefined) throw new Error(`Activity ${activityType} isn't a kind of Triathlon activity!`)
  return distance
}

/** Sports of a triathlon, in the order in which they are raced. */
export const triathlonLegs: readonly ActivityType[] = [ActivityType.Swimming, ActivityType.Cycling, ActivityType.Running]
const triathlonDistances: Partial<Record<CustomPlanDiscipline, readonly [number, number, number]>> = {
  [CustomPlanDiscipline.FullDistanceTriathlon]: [3862, 181_000, 42_200],
  [CustomPlanDiscipline.HalfDistanceTriathlon]: [1931, 90_500, 21_100],
  [CustomPlanDiscipline.OffRoadTriathlon]: [1500, 40_000, 10_000],
  [CustomPlanDiscipline.OlympicTriathlon]: [1500, 40_000, 10_000],
  [CustomPlanDiscipline.SprintTriathlon]: [750, 20_000, 5000],
}

type Ranked = Pick<PlannedActivity, 'date' | 'tss' | 'intensity' | 'duration' | 'name'>

/** Compares two planned activities for sorting: earlier days come first, and of one day the hardest activity. */
export function compareDemand(one: Ranked, other: Ranked): number {
  const byDay = +one.date - +other.date
  if (byDay) return byDay
  const ones = demandOf(one)
  const others = demandOf(other)
  const at = ones.findIndex((value, i) => value !== others[i])
  return at < 0 ? 0 : ones[at]! > others[at]! ? -1 : 1
}

/** Numbers that tell how hard an activity is, the most important first. A missing number counts as the lowest. */
const demandOf = ({ tss, intensity, duration, name }: Ranked) => [tss || 0, intensity || 0, duration.toMillis(), name.toLowerCase()]
