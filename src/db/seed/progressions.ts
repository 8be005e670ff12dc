import { ProgressionId, WorkoutTypeCategory } from '../../enums/progression'
import type { ProgressionRow } from '../tables/progression'
import type { WorkoutProfileRow } from '../tables/workouts'
import { catalogueDate } from './catalogue-date'

export const progressions: ProgressionRow[] = Object.entries({
  Endurance: ProgressionId.Endurance,
  Tempo: ProgressionId.Tempo,
  'Sweet Spot': ProgressionId.SweetSpot,
  Threshold: ProgressionId.Threshold,
  'VO2 Max': ProgressionId.VO2Max,
  Anaerobic: ProgressionId.Anaerobic,
  Sprint: ProgressionId.Sprint,
}).map(([text, id]) => ({ id, creatorId: 1, text, updated: catalogueDate }))

/** The profiles of workouts, which describe the shape of their efforts. */
export const profileIds = {
  Attacks: WorkoutTypeCategory.Attacks,
  'Sustained Power': WorkoutTypeCategory.SustainedPower,
  'Float Sets': WorkoutTypeCategory.FloatSets,
  'Hard Starts': WorkoutTypeCategory.HardStarts,
  Intervals: WorkoutTypeCategory.Intervals,
  'Max Efforts': WorkoutTypeCategory.MaxEfforts,
  'Mixed Intervals': WorkoutTypeCategory.MixedIntervals,
  'On-Offs': WorkoutTypeCategory.OnOffs,
  'Over-Unders': WorkoutTypeCategory.OverUnders,
  Ramps: WorkoutTypeCategory.Ramps,
  Steps: WorkoutTypeCategory.Steps,
  'Long Suprathreshold': WorkoutTypeCategory.LongSuprathreshold,
  Traditional: WorkoutTypeCategory.Traditional,
  'With Bursts': WorkoutTypeCategory.WithBursts,
}

export const workoutProfiles: WorkoutProfileRow[] = Object.entries(profileIds).map(([name, id]) => ({ id, name, updated: catalogueDate }))
