import { Activity } from '../../../../domain/activities/activity'
import { WorkoutRecord } from '../../../../domain/rides/workout-record'
import type { Workout } from '../../../../domain/workouts/workout'
import { PlannedActivity } from '../../../../planning/planned-activity'
import type { CalendarItem } from '../../calendar-data'
import { activityCard } from './activity'
import type { CardItem, CardMember } from './card-item'
import { plannedCard } from './planned-activity'
import { rideCard } from './ride'
import { workoutCard } from './workout'

/** Any item that can be shown as a card, such as a workout, a ride or a planned activity. */
export type CardSource = CalendarItem | Workout

export function cardItemOf(item: CardSource, member: CardMember): CardItem {
  if (item instanceof WorkoutRecord) return rideCard(item, member)
  if (item instanceof PlannedActivity) return plannedCard(item, member)
  if (item instanceof Activity) return activityCard(item, member)
  return workoutCard(item, member)
}
