import { WorkoutRecommendation, WorkoutTypeCategory } from '../../enums/progression'
import { defineMessages } from '../../members/locale/catalog'

export const workoutTypeNames = defineMessages({
  [WorkoutTypeCategory.Attacks]: 'Attacks',
  [WorkoutTypeCategory.SustainedPower]: 'Sustained Power',
  [WorkoutTypeCategory.FloatSets]: 'Float Sets',
  [WorkoutTypeCategory.HardStarts]: 'Hard Starts',
  [WorkoutTypeCategory.Intervals]: 'Intervals',
  [WorkoutTypeCategory.MaxEfforts]: 'Max Efforts',
  [WorkoutTypeCategory.MixedIntervals]: 'Mixed Intervals',
  [WorkoutTypeCategory.OnOffs]: 'On-Offs',
  [WorkoutTypeCategory.OverUnders]: 'Over-Unders',
  [WorkoutTypeCategory.Ramps]: 'Ramps',
  [WorkoutTypeCategory.Steps]: 'Steps',
  [WorkoutTypeCategory.LongSuprathreshold]: 'Long Suprathreshold',
  [WorkoutTypeCategory.Traditional]: 'Traditional',
  [WorkoutTypeCategory.WithBursts]: 'With Bursts',
})

export const recommendationNames = defineMessages({
  [WorkoutRecommendation.Recovery]: 'Recovery',
  [WorkoutRecommendation.Achievable]: 'Achievable',
  [WorkoutRecommendation.Productive]: 'Productive',
  [WorkoutRecommendation.Stretch]: 'Stretch',
  [WorkoutRecommendation.Breakthrough]: 'Breakthrough',
  [WorkoutRecommendation['Not Recommended']]: 'Not Recommended',
})
