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
