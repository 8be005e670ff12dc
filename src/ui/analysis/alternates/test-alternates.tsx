import { Duration } from 'luxon'
import { AlternateWorkoutsEndpoint } from '../../../api/endpoints/planning/workout-recommender'
import { OnlineService } from '../../../api/online'
import { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { one } from '../../../core/services'
import { CyclingProgressionLevelService } from '../../../domain/progression/levels'
import { MemberWorkoutStore } from '../../../domain/workouts/stores'
import type { Workout } from '../../../domain/workouts/workout'
import { WorkoutLevelService } from '../../../domain/workouts/workout-levels'
import { ProgressionId } from '../../../enums/progression'
import { MemberService } from '../../../members/member-service'
import { AppDbContext } from '../../../planning/context'
import { PlannedActivityService } from '../../../planning/planned-activities'
import { ActivityCards } from '../../calendar/cards/card-context'
import { ActivityPictures } from '../../calendar/cards/pictures'
import { sceneWorkout } from '../../calendar/details/test-details'
import { standIn } from '../../settings/devices/test-devices'

// Sample workouts and services for the component gallery and tests.

export const original = sceneWorkout({ duration: Duration.fromObject({ minutes: 60 }), progressionLevel: 3.4 })

const names = [
  'Antelope',
  'Endurance with Sprints, Seated Accelerations and a Long Cooldown',
  'Bluebell -1',
  'Carson',
  'Darwin +2',
  'Ebbetts',
]
export const others = names.map((name, at) =>
  sceneWorkout({ id: 11 + at, name, progressionLevel: 3.1 + at / 5, duration: Duration.fromObject({ minutes: 55 + 2 * at }) }),
)

/** Services for the list of alternative workouts. `answer` returns the workouts that the web service would suggest. */
export const alternateServices = (answer: () => Promise<readonly Workout[]>) => [
  one(ActivityCards, [MemberService, AppDbContext, PlannedActivityService, OnlineService]),
  standIn(ActivityPictures, {}),
  standIn(PlannedActivityService, {} as object),
  standIn(AlternateWorkoutsEndpoint, { getAlternateWorkouts: async () => (await answer()).map(({ id }) => id) } as object),
  standIn(MemberWorkoutStore, {
    forWorkout: (id: number) => ({ workout: others.find((workout) => workout.id === id) }),
    recoveryWorkouts: [],
  } as object),
  standIn(CyclingProgressionLevelService, { entityList: [{ id: ProgressionId.Threshold, progressionLevel: 3 }] } as object),
  standIn(WorkoutLevelService, {} as object),
  standIn(TaggedLoggerFactory, { makeTaggedLogger: () => ({ logWithIndexing() {} }) } as object),
]
