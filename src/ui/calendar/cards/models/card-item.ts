import type { Duration } from 'luxon'
import type { Activity } from '../../../../domain/activities/activity'
import { distanceIn } from '../../../../domain/helpers/units'
import type { WorkoutRecord } from '../../../../domain/rides/workout-record'
import type { Workout } from '../../../../domain/workouts/workout'
import type { RacePriority } from '../../../../enums/calendar'
import { OpenType, type RecommendationReason } from '../../../../enums/planning'
import type { ProgressionId } from '../../../../enums/progression'
import type { Member } from '../../../../members/member'
import type { PlannedActivity } from '../../../../planning/planned-activity'
import type { CardFigures } from '../figures'

/** What cards need to know of the member. */
export type CardMember = Pick<Member, 'ftp' | 'isMetric'>

/** All that a card says of an item, under the same names for each kind. Whoever draws it asks anew when something has changed. */
export interface CardItem {
  id: string
  name: string
  /** An `ActivityType`, or `workoutItemType`. */
  type: number
  workout: Workout | null
  workoutRecord: WorkoutRecord | null
  /** What the card is of, or what the ride has completed. */
  plannedActivity: PlannedActivity | null
  activity: Activity | null
  openType: OpenType
  /** Only plans have one. */
  race?: RacePriority
  timeOfDay: Duration | null
  isComplete: boolean
  isSkipped: boolean
  isOutside: boolean
  recommendationReason: RecommendationReason | null
  figures: Omit<CardFigures, 'isMetric'>
  /** Of a workout that the member may not see before its day: only this says what it is like. */
  hidden?: { type: number | null; zone: ProgressionId }
}

/** What a workout in a list has. */
export const plainItem = {
  workoutRecord: null,
  plannedActivity: null,
  activity: null,
  openType: OpenType.None,
  timeOfDay: null,
  isComplete: false,
  isSkipped: false,
  isOutside: false,
  recommendationReason: null,
} satisfies Partial<CardItem>

/** What a bicycle computer has measured. Inside, the speed is that of a wheel. */
export function outsideFigures(ride: WorkoutRecord | null, isMetric: boolean) {
  const shown = (kilometres: number | null) => (kilometres ? distanceIn('km-mi', 1000 * kilometres, isMetric).toFixed(1) : null)
  return ride?.isOutside ? { distance: shown(ride.distance), speed: shown(ride.outsideSpeedAvg) } : {}
}

/** 0 says nothing. */
export const wholeFigure = (value: number | null | undefined): number | null => Math.round(value ?? 0) || null

export const factorText = (value: number | null | undefined): string | null => (value ? value.toFixed(2) : null)
