import { setImmediate as turn, setTimeout as wait } from 'node:timers/promises'
import { type Clock, systemClock, TestClock } from '../../src/core/clock'
import type { TaggedLogger } from '../../src/core/logging/tagged-logger'
import { beats, beatsBy } from '../../src/platform/node/beat'
import type { WorkoutPlayer } from '../../src/player/player-core'
import { playWorkout } from './played-workout'
import { openRideStore, type RideStore } from './ride-store'
import { Rider } from './rider'

/** A ride that a program steers and follows. */
export interface SteeredRide {
  readonly player: WorkoutPlayer
  readonly store: RideStore
  readonly clock: Clock
  pedal(isPedaling: boolean): void
  /** Switches the sensors. */
  measure(isMeasuring: boolean): void
  /** Lets a part of the screen throw at the next second. */
  fail(): void
  /** Lets a second pass. */
  pass(): Promise<void>
  /** Completes when all is stored that was ridden. */
  stored(): Promise<unknown>
  end(): Promise<void>
}

export interface RideOptions {
  /** In seconds. */
  length: number
  workoutId: number
  /** The ride that was cut off goes on. */
  resume: boolean
  folder: string | undefined
  log: TaggedLogger
  /** Hears when the trainer begins or ceases to set a target. */
  tell: (change: string) => void
}

/** A ride in this process, as fast as it can be unless that is to be in real time. */
export async function rideHere({
  length,
  workoutId,
  resume,
  folder,
  log,
  tell,
  isReal,
}: RideOptions & { isReal: boolean }): Promise<SteeredRide> {
  const now = Math.floor(Date.now() / 1000) * 1000
  const steps = new TestClock(resume ? now : now - 1000 * length)
  const clock = isReal ? systemClock : steps
  const store = await openRideStore(folder, clock, log)
  const rider = new Rider(tell)
  const ride = resume ? await store.takeUp() : { workoutId }
  const { player, recording } = await playWorkout({ store, rider, clock, pulse: isReal ? beats : beatsBy(steps), log, ...ride })
  player.onTick(({ targetWatts }) => void (rider.shownTarget = targetWatts.rightWatts ?? 0))
  let passed = 0
  return {
    player,
    store,
    clock,
    pedal: (isPedaling) => void (rider.isPedaling = isPedaling),
    measure: (isMeasuring) => void (rider.hasSensors = isMeasuring),
    fail() {
      const end = player.onTick(() => {
        end()
        throw new Error('A part of the screen has failed')
      })
    },
    async pass() {
      rider.ride()
      if (isReal) return wait(1000)
      steps.pass(1000)
      // The trainer gets its target, and the disk keeps up.
      await turn()
      if (passed++ % 60 === 0) await recording.flushed()
    },
    stored: () => recording.flushed(),
    end: () => store.close(),
  }
}
