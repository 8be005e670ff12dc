import type { ActivityLevelRow } from '../../db/tables/activities'
import { ProgressionId } from '../../enums/progression'

/** The training zones of workouts from easy to hard, as they are listed on screens. */
export const trainingZones = [
  ProgressionId.Endurance,
  ProgressionId.Tempo,
  ProgressionId.SweetSpot,
  ProgressionId.Threshold,
  ProgressionId.VO2Max,
  ProgressionId.Anaerobic,
  ProgressionId.Sprint,
]

type ZoneLevels = Partial<Pick<ActivityLevelRow, 'endurance' | 'tempo' | 'sweetSpot' | 'threshold' | 'vo2Max' | 'anaerobic'>>

/** Name of the database column that holds the level of a workout or activity in each training zone. Sprints have none. */
export const columnOfZone: Partial<Record<ProgressionId, keyof ZoneLevels>> = {
  [ProgressionId.Endurance]: 'endurance',
  [ProgressionId.Tempo]: 'tempo',
  [ProgressionId.SweetSpot]: 'sweetSpot',
  [ProgressionId.Threshold]: 'threshold',
  [ProgressionId.VO2Max]: 'vo2Max',
  [ProgressionId.Anaerobic]: 'anaerobic',
}

/** Level of a workout or an activity in the given training zone; 0 if it has none. */
export function zoneLevelOf(levels: ZoneLevels, zone: ProgressionId): number {
  const column = columnOfZone[zone]
  return (column && levels[column]) ?? 0
}
