import { WorkoutType } from '../../enums/activity'
import { WorkoutRecommendation } from '../../enums/progression'
import { translate } from '../../members/locale/catalog'
import { roundTo } from '../helpers/numbers'
import { recommendationNames } from './messages'

/** How hard a workout is for a member, from the levels of both in its zone. */
export function workoutRecommendation(
  type: WorkoutType,
  workoutLevel: number | null | undefined,
  memberLevel: number | null | undefined,
): WorkoutRecommendation {
  if (type === WorkoutType.ActiveRecovery) return WorkoutRecommendation.Recovery
  if (!workoutLevel || !memberLevel) return WorkoutRecommendation.Unknown
  // Without rounding, 4.4 - 3.4 would be more than 1.
  const above = roundTo(workoutLevel - memberLevel, 3)
  if (above <= 0) return WorkoutRecommendation.Achievable
  if (above <= 1) return WorkoutRecommendation.Productive
  if (above <= 2.5) return WorkoutRecommendation.Stretch
  return above <= 4.5 ? WorkoutRecommendation.Breakthrough : WorkoutRecommendation['Not Recommended']
}

/** Name of the recommendation. Empty if the difficulty is unknown. */
export const workoutRecommendationLabel = (recommendation: WorkoutRecommendation): string =>
  recommendation === WorkoutRecommendation.Unknown ? '' : translate(recommendationNames[recommendation])
