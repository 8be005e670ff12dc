import type { ActivityLevelRow } from '../../db/tables/activities'
import { ProgressionId } from '../../enums/progression'

/** Those that workouts train, as they are shown, from easy to hard. */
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

/** Where workouts and activities have their level in a zone. There are none for sprints. */
export const columnOfZone: Partial<Record<ProgressionId, keyof ZoneLevels>> = {
  [ProgressionId.Endurance]: 'endurance',
  [ProgressionId.Tempo]: 'tempo',
  [ProgressionId.SweetSpot]: 'sweetSpot',
  [ProgressionId.Threshold]: 'threshold',
  [ProgressionId.VO2Max]: 'vo2Max',
  [ProgressionId.Anaerobic]: 'anaerobic',
}

/** The level of a workout or an activity in the zone. */
export function zoneLevelOf(levels: ZoneLevels, zone: ProgressionId): number {
  const column = columnOfZone[zone]
  return (column && levels[column]) ?? 0
}
