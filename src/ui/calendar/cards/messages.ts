import { ActivityMetricType } from '../../../enums/activity'
import { RideType } from '../../../enums/planning'
import { WorkoutRecommendation } from '../../../enums/progression'
import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  racePriority: 'Race Priority',
  completed: 'Completed',
  readyOn: 'Ready on {service}',
  partOfPlan: 'This workout was scheduled as part of your training plan.',
  groupWorkout: 'This is a Group Workout.',
  recurring: 'This is a recurring workout.',
  chosenForYou: 'This workout was chosen for you.',
})

export const difficultyNames = defineMessages({
  [WorkoutRecommendation.Unknown]: 'Unknown',
  [WorkoutRecommendation.Productive]: 'Productive',
  [WorkoutRecommendation.Stretch]: 'Stretch',
  [WorkoutRecommendation.Breakthrough]: 'Breakthrough',
  [WorkoutRecommendation['Not Recommended']]: 'Not Recommended',
  [WorkoutRecommendation.Achievable]: 'Achievable',
  [WorkoutRecommendation.Recovery]: 'Recovery',
})

/**
 * Texts for how hard a workout is expected to feel. Each key is the metric of a planned activity that holds the probability of this answer;
 * cards show the most likely one.
 */
export const predictions = defineMessages({
  [ActivityMetricType.RecommendationPredictionEasy]: { text: 'Easy', context: 'answer: how a ride felt' },
  [ActivityMetricType.RecommendationPredictionModerate]: { text: 'Moderate', context: 'answer: how a ride felt' },
  [ActivityMetricType.RecommendationPredictionHard]: 'Hard',
  [ActivityMetricType.RecommendationPredictionVeryHard]: 'Very Hard',
  [ActivityMetricType.RecommendationPredictionAllOut]: 'All Out',
})

export const actions = defineMessages({
  menu: 'Activity',
  edit: 'Edit Activity',
  copy: 'Copy Activity',
  planned: 'Planned',
  actual: 'Actual',
  delete: 'Delete Activity',
  markComplete: 'Mark as Complete',
  cancel: 'Cancel',
  updateRepeating: 'Update Repeating Workout',
  noSuchVersion: 'This workout has no such version.',
  chooseDay: 'Choose a day for "{name}".',
  copyHere: 'Copy to {day}',
  tooCloseToGoal: 'There have to be 8 weeks between two A races.',
})

export const rideTypeActions = defineMessages({
  [RideType.GFIndoor]: 'Do Workout Inside',
  [RideType.GFOutdoor]: 'Do Workout Outside',
  [RideType.SoloRide]: 'Ride Solo',
  [RideType.GroupRide]: 'Ride With a Group',
  [RideType.ZwiftRace]: 'Replace With Zwift Race',
})

export const planButtons = defineMessages({
  load: 'Load Workout',
  estimate: 'AI FTP Estimate',
})

export const rpe = defineMessages({
  title: 'GlimmerFenn AI',
  keepsPlanned: 'Click continue to keep your previously planned workout.',
})
