import { ProgressionId } from '../../enums/progression'
import type { WorkoutLevelRow, WorkoutRow } from '../tables/workouts'
import { catalogueDate } from './catalogue-date'
import { easyRides, firstRides, outsideRides, tests } from './other-workouts'
import { workout } from './workout'
import { zoneWorkouts } from './zone-workouts'

const all = [...zoneWorkouts, ...tests, ...firstRides, ...easyRides, ...outsideRides].map(workout)

export const workouts: WorkoutRow[] = all.map(({ row }) => row)

/** The content of each workout's text file, by the workout's id. */
export const workoutTexts: ReadonlyMap<number, string> = new Map(all.map(({ row, text }) => [row.id, text]))

/** Creates the database rows with the workouts' levels of difficulty. A workout has a level only in its own training zone. */
export const levelsOf = (rows: readonly WorkoutRow[]): WorkoutLevelRow[] =>
  rows
    .filter(({ progressionId }) => progressionId !== null)
    .map(({ id, progressionId, progressionLevel }) => {
      const levelIn = (zone: ProgressionId) => (zone === progressionId ? progressionLevel : null)
      return {
        id: `workout-${id}`,
        workoutId: id,
        endurance: levelIn(ProgressionId.Endurance),
        tempo: levelIn(ProgressionId.Tempo),
        sweetSpot: levelIn(ProgressionId.SweetSpot),
        threshold: levelIn(ProgressionId.Threshold),
        vo2Max: levelIn(ProgressionId.VO2Max),
        anaerobic: levelIn(ProgressionId.Anaerobic),
        primaryProgressionId: progressionId,
        updated: catalogueDate,
      }
    })

export const workoutLevels = levelsOf(workouts)
