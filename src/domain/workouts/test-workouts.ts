import { DateTime, Duration } from 'luxon'
import type { WorkoutRow } from '../../db/tables/workouts'
import { WorkoutType } from '../../enums/activity'
import { ProgressionId } from '../../enums/progression'

/** For tests: the database row of an hour-long workout from the catalogue. `others` replaces single columns. */
export const workoutRow = (id: number, others: Partial<WorkoutRow> = {}): WorkoutRow => ({
  id,
  alternateDescription: null,
  averageFtpPercent: 70,
  clientSupportLevel: 0,
  coursePoints: '0,50;3600,90',
  created: DateTime.utc(2024, 5, 1),
  creatorId: 1,
  description: `The ${id}th`,
  duration: Duration.fromObject({ minutes: 60 }),
  externalProviderType: null,
  externalWorkoutId: null,
  ftpMultiplier: null,
  goals: null,
  hasBurstInterval: false,
  hasShortInterval: false,
  hasMediumInterval: false,
  hasLongInterval: true,
  hasText: false,
  intensityFactor: 0.75,
  intervals: [],
  isActive: true,
  name: `W${id}`,
  outsideEquivalentId: null,
  profileId: 3,
  progressionId: ProgressionId.Tempo,
  progressionLevel: 4,
  tss: 56,
  type: WorkoutType.Standard,
  updated: DateTime.utc(2024, 5, 1),
  ...others,
})
