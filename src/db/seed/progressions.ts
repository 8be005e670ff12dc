import { ProgressionId } from '../../enums/progression'
import type { Progression } from '../tables/progression'
import type { WorkoutProfile } from '../tables/workouts'
import { catalogueDate } from './catalogue-date'

export const progressions: Progression[] = Object.entries({
  Endurance: ProgressionId.Endurance,
  Tempo: ProgressionId.Tempo,
  'Sweet Spot': ProgressionId.SweetSpot,
  Threshold: ProgressionId.Threshold,
  'VO2 Max': ProgressionId.VO2Max,
  Anaerobic: ProgressionId.Anaerobic,
  Sprint: ProgressionId.Sprint,
}).map(([text, id]) => ({ id, creatorId: 1, text, updated: catalogueDate }))

/** What the efforts of a workout look like. */
export const profileIds = {
  Attacks: 1,
  'Sustained Power': 2,
  'Float Sets': 3,
  'Hard Starts': 4,
  Intervals: 5,
  'Max Efforts': 6,
  'Mixed Intervals': 7,
  'On-Offs': 8,
  'Over-Unders': 9,
  Ramps: 11,
  Steps: 13,
  'Long Suprathreshold': 14,
  Traditional: 16,
  'With Bursts': 17,
}

export const workoutProfiles: WorkoutProfile[] = Object.entries(profileIds).map(([name, id]) => ({ id, name, updated: catalogueDate }))
