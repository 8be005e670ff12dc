import type { ActivityType } from '../../enums/activity'
import { boolean, duration, json, moment, number, type Row, table, text } from '../shapes'

export const planCategory = table('PlanCategory', {
  id: number.key,
  name: text,
  shortName: text.orNull,
  description: text.orNull,
  forRidersWho: text.orNull,
  color: text.orNull,
  enduranceZone: number,
  sustainedPowerZone: number,
  thresholdZone: number,
  vO2MaxZone: number,
  highPowerZone: number,
  burstPowerZone: number,
  duration: number,
  parentId: number.orNull,
  sortOrder: number,
  updated: moment,
  isMasters: boolean,
})
export type PlanCategoryRow = Row<typeof planCategory>

// The following types describe parts of a training plan. They name only the fields that the application reads; the stored JSON contains
// everything that the web service has sent.

export interface PlanWeek {
  id: number
  [field: string]: unknown
}

export interface PlanWorkout {
  [field: string]: unknown
}

export interface PlanActivity {
  id: number
  type: ActivityType
  name: string
  description: string | null
  dayOfWeek: number
  distance: number | null
  /** The duration in seconds. */
  _duration: number
  intensityRating: number | null
  week: number
  [field: string]: unknown
}

export const plan = table('Plan', {
  id: number.key,
  categoryId: number,
  description: text.orNull,
  name: text,
  shortName: text,
  color: text.orNull,
  sortOrder: number,
  updated: moment,
  isTriathlonPlan: boolean,
  weeks: json.as<PlanWeek[]>(),
  workouts: json.as<PlanWorkout[]>(),
  planActivities: json.as<PlanActivity[]>(),
  totalTss: number,
  totalDuration: duration,
  mastersEquivalentId: number.orNull,
})
export type PlanRow = Row<typeof plan>

export const customPlanPhase = table('CustomPlanPhase', {
  id: number.key,
  memberId: number,
  type: number,
  volume: number,
  start: moment,
  end: moment,
  customPlanId: number,
  planId: number,
  updated: moment,
})
