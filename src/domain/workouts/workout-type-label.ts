import type { WorkoutTypeCategory } from '../../enums/progression'
import { translate } from '../../members/locale/catalog'
import { workoutTypeNames } from './messages'

/** Name of a type of workouts in the member's language. Empty for a type that this release doesn't know. */
export const workoutTypeLabel = (type: WorkoutTypeCategory | number | null): string =>
  type !== null && type in workoutTypeNames ? translate(workoutTypeNames[type as WorkoutTypeCategory]) : ''
