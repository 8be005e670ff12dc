import { setImmediate as turn, setTimeout as wait } from 'node:timers/promises'
import { type Clock, systemClock, TestClock } from '../../src/core/clock'
import type { TaggedLogger } from '../../src/core/logging/tagged-logger'
import { beats, beatsBy } from '../../src/platform/node/beat'
import type { WorkoutPlayer } from '../../src/player/player-core'
import { playWorkout } from './played-workout'
import { openRideStore, type RideStore } from './ride-store'
import { Rider } from './rider'

/** A ride that a demo controls and observes. */
export interface SteeredRide {
  readonly player: WorkoutPlayer
  readonly store: RideStore
  readonly clock: Clock
  pedal(isPedaling: boolean): void
  /** Switches the sensors on or off. */
  measure(isMeasuring: boolean): void
  /** Simulates a fault: a part of the ride's screen throws an error in the next second. */
  fail(): void
  /** Lets a second of the ride pass. */
  pass(): Promise<void>
  /** Completes when all seconds that were ridden so far are in the ride's file. */
  stored(): Promise<unknown>
  end(): Promise<void>
}

export interface RideOptions {
  /** Length of the ride in seconds. */
  length: number
  workoutId: number
  /** True to continue an interrupted ride. */
  resume: boolean
  folder: string | undefined
  log: TaggedLogger
  /** Called when the trainer starts to hold a target power, and when it stops doing so. */
  tell: (change: string) => void
}

/** Rides a workout in this process, without the application's window: in real time if that is wanted, otherwise as fast as possible. */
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
      // Lets the trainer get its target before the next second of the ride. Once a minute, waits until the seconds are on the disk.
      await turn()
      if (passed++ % 60 === 0) await recording.flushed()
    },
    stored: () => recording.flushed(),
    end: () => store.close(),
  }
}
