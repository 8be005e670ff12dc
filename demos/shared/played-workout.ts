/*
 * Assembles the application's workout player without a window. The workout's text is parsed into
 * intervals, from which a course is made, either a fresh one or one that continues recorded data.
 * Message bus, loggers, persistence and the member's profile come from the store, while the
 * simulated rider supplies the device state and the trainer to control. The caller gets the player
 * together with the object that records its ride.
 */
import { randomUUID } from 'node:crypto'
import type { Clock } from '../../src/core/clock'
import type { TaggedLogger } from '../../src/core/logging/tagged-logger'
import { workouts, workoutTexts } from '../../src/db/seed/catalogue'
import { isRampTest } from '../../src/domain/ftp'
import type { RideData } from '../../src/domain/rides/file/ride-file'
import { readWorkoutText, splitWorkoutText } from '../../src/domain/workouts/workout-text'
import { WorkoutType } from '../../src/enums/activity'
import type { Beats } from '../../src/platform/node/beat'
import { PlayerClockFactory } from '../../src/player/clock'
import { DynamicCourseFactory } from '../../src/player/course/dynamic-course'
import { courseForNewRide, courseForResumedRide } from '../../src/player/course/ridden-workout'
import { createWorkoutPlayer } from '../../src/player/player-core'
import { PlayerLogger } from '../../src/player/player-logger'
import type { RidePersistence } from '../../src/player/ride-persistence'
import { TrainerControlFactory } from '../../src/player/trainer-control'
import type { RideStore } from './ride-store'
import type { Rider } from './rider'

/**
 * To continue an interrupted ride under its old id, pass `guid` along with `resumed`. The id isn't
 * taken from the recorded data, and without `guid` a random one is used.
 */
interface PlayedWorkout {
  store: RideStore
  rider: Rider
  workoutId: number
  clock: Clock
  /**
   * Goes to the player's own clock, whereas `clock` goes to the trainer control.
   */
  pulse: Beats
  log: TaggedLogger
  /** Text that describes the workout's intervals, in place of the one that the application contains. */
  text?: string
  /** Id of the ride. */
  guid?: string
  /** Content of an interrupted ride's file. The new ride continues that one. */
  resumed?: RideData
}

/** Plays a workout that the application contains, with the application's real code. Only the trainer is simulated. */
export async function playWorkout({ store, rider, workoutId, clock, pulse, log, text, guid, resumed }: PlayedWorkout) {
  // The store's `rider` is the member's profile. It's renamed here because the parameter `rider`
  // is the simulated one.
  const { loggers, messageBus, persistence, rider: member } = store
  // Needed even if `text` is given, as name, type and FTP multiplier still come from the
  // catalogue. An id that isn't in it makes the call fail.
  const workout = workouts.find(({ id }) => id === workoutId)!
  const content = readWorkoutText(splitWorkoutText(text ?? workoutTexts.get(workoutId)!))
  const memberService = { current: null }
  let recording!: RidePersistence
  const player = await createWorkoutPlayer({
    memberSnapshot: member,
    initResult: {
      course: resumed ? courseForResumedRide(content, workoutId, resumed, member.ftp) : courseForNewRide(content, workoutId, member.ftp),
      guid: guid ?? randomUUID(),
      previouslyRecordedData: resumed ?? null,
      plannedActivityIdToAssociate: null,
      recommendationReason: null,
      groupSessionInfo: null,
      workout: {
        workoutId,
        name: workout.name,
        ftpMultiplier: workout.ftpMultiplier ?? 0,
        isRampTest: isRampTest(workoutId),
        isTest: workout.type === WorkoutType.Test,
      },
      ftp: null,
      originalFtp: null,
    },
    messageBus,
    memberService,
    logger: new PlayerLogger(log),
    activeDeviceSubject: rider,
    dynamicCourseFactory: new DynamicCourseFactory(loggers),
    ridePersistenceFactory: { makeRidePersistence: (ride) => (recording = persistence.makeRidePersistence(ride)) },
    trainerControlFactory: new TrainerControlFactory(loggers, messageBus, memberService, rider.trainer, clock),
    workoutPlayerClockFactory: new PlayerClockFactory(messageBus, loggers, pulse),
    classificationService: { queueRideForClassification() {}, async classifyQueuedRideData() {} },
    shouldMockRide: null,
  })
  // `recording` is assigned when the player calls `makeRidePersistence`. The returned object holds
  // the value of this moment, and an assignment after it wouldn't reach the caller.
  return { player, recording }
}
