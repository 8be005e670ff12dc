import { Activity } from '../../../domain/activities/activity'
import { isFtpTestWorkout } from '../../../domain/ftp'
import { WorkoutRecord } from '../../../domain/rides/workout-record'
import type { Workout } from '../../../domain/workouts/workout'
import { ActivityType } from '../../../enums/activity'
import type { RacePriority } from '../../../enums/calendar'
import { OpenType, RecommendationReason } from '../../../enums/planning'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { PlannedActivity } from '../../../planning/planned-activity'
import { messages } from '../messages'

/** Kind of activity that a card shows, for example a ride or a run. It decides on the card's icon and texts. */
export enum WorkoutCardVariant {
  Bike = 0,
  EBike = 1,
  FitnessAssessment = 2,
  Golf = 3,
  GroupRide = 4,
  GroupWorkout = 5,
  Hike = 6,
  Kayak = 7,
  Other = 8,
  OutsideWorkout = 9,
  Race = 10,
  Row = 11,
  Run = 12,
  Ski = 13,
  SoloRide = 14,
  StandUpPaddleboard = 15,
  StrengthTraining = 16,
  Swim = 17,
  Walk = 18,
  Workout = 19,
  Yoga = 20,
  ZwiftRace = 21,
}

/**
 * Cards tell kinds of items apart by their `ActivityType`. Workouts have none, so this number stands for them. No `ActivityType` has it.
 */
export const workoutItemType = Number.MAX_SAFE_INTEGER

/** Unit system in which the length of a swimming pool is measured. */
export enum UnitSystem {
  Metric = 0,
  Statute = 1,
}

interface CardItem {
  /** An `ActivityType`, or `workoutItemType` for a workout. */
  type: number
  race?: RacePriority | null
  workout?: Pick<Workout, 'id'> | null
  workoutRecord?: Pick<WorkoutRecord, 'isOutside' | 'isOutsideGfWorkout' | 'groupWorkoutSessionId'> | null
  hasProgressionData: boolean
  openRideType?: OpenType | null
}

export function calendarItemActivityType(item: CardItem): WorkoutCardVariant {
  const { type, race, workout, workoutRecord, hasProgressionData, openRideType } = item
  const { Bike, OutsideWorkout, GroupWorkout, FitnessAssessment, Race, Workout, Other } = WorkoutCardVariant
  if (openRideType) return openRides[openRideType]
  if (workoutRecord?.isOutsideGfWorkout) return OutsideWorkout
  if (workoutRecord?.groupWorkoutSessionId) return GroupWorkout
  if (workout && isFtpTestWorkout(workout.id)) return FitnessAssessment
  if (race) return Race
  const isWorkout = type === workoutItemType && workout && !workoutRecord?.isOutside
  if (isWorkout || type === ActivityType.Cycling) return hasProgressionData ? Workout : Bike
  return sports[type] ?? Other
}

const openRides = {
  [OpenType.GroupRide]: WorkoutCardVariant.GroupRide,
  [OpenType.SoloRide]: WorkoutCardVariant.SoloRide,
  [OpenType.ZwiftRace]: WorkoutCardVariant.ZwiftRace,
}

const sports: Partial<Record<number, WorkoutCardVariant>> = {
  [ActivityType.Running]: WorkoutCardVariant.Run,
  [ActivityType.Swimming]: WorkoutCardVariant.Swim,
  [ActivityType.Walking]: WorkoutCardVariant.Walk,
  [ActivityType.Hiking]: WorkoutCardVariant.Hike,
  [ActivityType.StrengthTraining]: WorkoutCardVariant.StrengthTraining,
  [ActivityType.Skiing]: WorkoutCardVariant.Ski,
  [ActivityType.Golf]: WorkoutCardVariant.Golf,
  [ActivityType.Rowing]: WorkoutCardVariant.Row,
  [ActivityType.Yoga]: WorkoutCardVariant.Yoga,
  [ActivityType.StandUpPaddleBoarding]: WorkoutCardVariant.StandUpPaddleboard,
  [ActivityType.Kayaking]: WorkoutCardVariant.Kayak,
}

/**
 * What a card needs to know to name an activity's kind and sport. `sport` and `subSport` are the names that a device or service has given.
 */
export interface ItemDescriptor {
  type: 'activity' | 'record' | 'planned' | 'none'
  activityType: ActivityType
  sport?: string
  subSport?: string
}

export function calendarItemDescriptor(item: unknown): ItemDescriptor {
  if (item instanceof Activity) {
    const { type: activityType, sport, subSport } = item
    return { type: 'activity', activityType, ...(sport !== null && { sport }), ...(subSport !== null && { subSport }) }
  }
  if (item instanceof WorkoutRecord) return { type: 'record', activityType: item.activityType }
  if (item instanceof PlannedActivity) return { type: 'planned', activityType: item.type }
  return { type: 'none', activityType: ActivityType.Unknown }
}

/** True if the workout was chosen for this member, by the web service's recommendations or when their plan was adapted. */
export const isAiAdaptedReason = (reason: RecommendationReason | null | undefined): boolean => adaptedReasons.includes(reason!)

const adaptedReasons = [
  RecommendationReason.PlanAdaptationRpe,
  RecommendationReason.BestMatch,
  RecommendationReason.PedalpickRpe,
  RecommendationReason.YellowDayEndurance,
  RecommendationReason.RedDayRest,
  RecommendationReason.WorkoutComparison,
]

// Figures

type Figure = number | string | null | undefined

/** Figures that a card can show, such as distance. Numbers are rounded and in the member's unit. */
export interface CardFigures {
  /** Duration as hours, minutes and seconds, with two digits each. */
  duration: { hh: string; mm: string; ss: string }
  distance?: number | string | null
  intensityFactor?: Figure
  kj?: Figure
  normalizedPower?: Figure
  pace?: Figure
  potentialKj?: Figure
  potentialIntensityFactor?: Figure
  potentialTss?: Figure
  speed?: Figure
  sets?: Figure
  tss?: Figure
  isMetric: boolean
  poolLengthUnit?: UnitSystem | null
}

export interface FigureLine {
  type: 'duration' | 'sets' | 'tss' | 'if' | 'kj' | 'np' | 'distance' | 'speed' | 'pace'
  label: string
  /** Text of the figure, or its parts if it's a duration. Figures without a value are left out. */
  value?: string | CardFigures['duration']
  /** The value as it was planned. */
  originalValue?: string
}

/** Returns the figures that a card shows for the activity's sport, the most important first: narrow cards drop the last ones. */
export function cardMetaLines(figures: CardFigures, type?: ActivityType | null, dropsZeroTss = false): FigureLine[] {
  const { duration, sets, tss, potentialTss, intensityFactor, potentialIntensityFactor, kj, potentialKj } = figures
  const { normalizedPower, speed, pace } = figures
  const isStrengthTraining = type === ActivityType.StrengthTraining
  const hasDuration = Object.values(duration).some((field) => Number(field) > 0)
  const line = (type: FigureLine['type'], label: string, value?: Figure | FigureLine['value'], planned?: Figure): FigureLine => ({
    type,
    label: translate(label),
    value: typeof value === 'object' && value ? value : textOf(value),
    originalValue: textOf(planned),
  })
  const lines = [
    line('duration', messages.duration, isStrengthTraining && !hasDuration ? null : duration),
    line('sets', messages.sets, sets),
    line('tss', messages.tss, Number(tss) === 0 ? null : tss, potentialTss),
    line('if', messages.intensityFactor, intensityFactor, potentialIntensityFactor),
    line('kj', messages.kilojoules, kj, potentialKj),
    line('np', messages.normalizedPower, normalizedPower),
    line('distance', messages.distance, distanceText(figures, type)),
    line('speed', messages.speed, speed),
    line('pace', messages.pace, pace),
  ]
  return lines.filter((one) => {
    if (isStrengthTraining) return one.type === 'sets' || (one.type === 'duration' && one.value)
    if (one.type === 'tss') return one.value || !dropsZeroTss
    if (one.type === 'if') return !type || type < ActivityType.Swimming
    return one.type !== 'sets'
  })
}

/** Formats a number with the decimal separator of the member's language, and keeps its number of decimals. */
const textOf = (figure: Figure): string | undefined =>
  figure === null || figure === undefined ? undefined : `${figure}`.replace(/^\d+\.(\d+)/, inLanguage)

const inLanguage = (number: string, decimals: string) =>
  Number(number).toLocaleString(displayLanguage(), { minimumFractionDigits: decimals.length, useGrouping: false })

function distanceText({ distance, isMetric, poolLengthUnit }: CardFigures, type?: ActivityType | null): string | null {
  const number = Number.parseFloat(`${distance}`)
  if (!(number > 0)) return null
  const isSwim = type === ActivityType.Swimming
  const isInMetres = isSwim && typeof poolLengthUnit === 'number' ? poolLengthUnit === UnitSystem.Metric : isMetric
  const [metric, statute] = isSwim ? [messages.metres, messages.yards] : [messages.kilometres, messages.miles]
  return `${number} ${translate(isInMetres ? metric : statute)}`
}
