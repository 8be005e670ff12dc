/*
 * Default labels for the chart's legend, which passes them to `translate`.
 */
import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  current: 'Current',
  projected: 'Projected',
  latest: 'Latest',
  newLevel: 'New Level',
  adjusted: 'Adjusted',
  workoutTarget: 'Workout Target',
})
