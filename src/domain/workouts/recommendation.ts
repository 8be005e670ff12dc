import { WorkoutType } from '../../enums/activity'
import { WorkoutRecommendation } from '../../enums/progression'
import { translate } from '../../members/locale/catalog'
import { roundTo } from '../helpers/numbers'
import { recommendationNames } from './messages'

/** Tells how hard a workout is for a member. It compares the workout's level with the member's level in the same training zone. */
export function workoutRecommendation(
  type: WorkoutType,
  workoutLevel: number | null | undefined,
  memberLevel: number | null | undefined,
): WorkoutRecommendation {
  if (type === WorkoutType.ActiveRecovery) return WorkoutRecommendation.Recovery
  if (!workoutLevel || !memberLevel) return WorkoutRecommendation.Unknown
  // Levels differ by tenths. Without rounding, 4.4 - 3.4 would be more than 1.
  const above = roundTo(workoutLevel - memberLevel, 3)
  if (above <= 0) return WorkoutRecommendation.Achievable
  if (above <= 1) return WorkoutRecommendation.Productive
  if (above <= 2.5) return WorkoutRecommendation.Stretch
  return above <= 4.5 ? WorkoutRecommendation.Breakthrough : WorkoutRecommendation['Not Recommended']
}

/** Text that tells how hard a workout is for the member. Empty if that's unknown. */
export const workoutRecommendationLabel = (recommendation: WorkoutRecommendation): string =>
  recommendation === WorkoutRecommendation.Unknown ? '' : translate(recommendationNames[recommendation])
