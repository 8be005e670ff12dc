import { WorkoutType } from '../../src/enums/activity'
import { everybody, type Row, type Store } from './store'

/** All workouts of a training zone, the easiest first. */
export const zoneWorkouts = (store: Store, zone: number) =>
  store
    .all('workout', everybody)
    .filter(({ progressionId, type }) => progressionId === zone && type !== WorkoutType.Outside)
    .sort((a, b) => a.progressionLevel - b.progressionLevel)

/**
 * Finds the workout of the same training zone whose level is nearest to this one's: if possible an easier one, or a harder one if
 * `isHarder` is set.
 */
export function otherWorkout(store: Store, { id, progressionId, progressionLevel }: Row, isHarder = false): Row {
  const others = zoneWorkouts(store, progressionId).filter((candidate) => candidate.id !== id)
  const easier = others.findLast((one) => one.progressionLevel < progressionLevel)
  const harder = others.find((one) => one.progressionLevel >= progressionLevel)
  return ((isHarder ? (harder ?? easier) : (easier ?? harder)) ?? store.one('workout', everybody, id))!
}
