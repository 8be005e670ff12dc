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

/** Data about the signed-in member with which cards convert units and power. */
export type CardMember = Pick<Member, 'ftp' | 'isMetric'>

/**
 * What a card shows, with the same fields for workouts, planned activities, rides and other activities. It isn't updated: create a new one
 * after a change.
 */
export interface CardItem {
  id: string
  name: string
  /** An `ActivityType`, or `workoutItemType` for a workout. */
  type: number
  workout: Workout | null
  workoutRecord: WorkoutRecord | null
  /** The planned activity that the card shows, or the one that the card's ride has completed. */
  plannedActivity: PlannedActivity | null
  activity: Activity | null
  openType: OpenType
  /** Priority of a race. It's only set for planned races. */
  race?: RacePriority
  timeOfDay: Duration | null
  isComplete: boolean
  isSkipped: boolean
  isOutside: boolean
  recommendationReason: RecommendationReason | null
  figures: Omit<CardFigures, 'isMetric'>
  /**
   * Set for a planned workout that the member may see only on its day. Until then, the card shows no more than its type and training zone.
   */
  hidden?: { type: number | null; zone: ProgressionId }
}

/** Default values for a card's fields. They fit a workout in a list. */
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

/**
 * Distance and speed of an outside ride, as measured by a bike computer. Inside rides have none, as a trainer only knows the speed of its
 * wheel.
 */
export function outsideFigures(ride: WorkoutRecord | null, isMetric: boolean) {
  const shown = (kilometres: number | null) => (kilometres ? distanceIn('km-mi', 1000 * kilometres, isMetric).toFixed(1) : null)
  return ride?.isOutside ? { distance: shown(ride.distance), speed: shown(ride.outsideSpeedAvg) } : {}
}

/** Rounds a figure for a card. Returns null for 0, which means that nothing was measured. */
export const wholeFigure = (value: number | null | undefined): number | null => Math.round(value ?? 0) || null

export const factorText = (value: number | null | undefined): string | null => (value ? value.toFixed(2) : null)
