// What a second of a ride costs in its first hour, and in its twelfth.
import { setImmediate as turn } from 'node:timers/promises'
import { TestClock } from '../src/core/clock'
import type { TaggedLogger } from '../src/core/logging/tagged-logger'
import { beatsBy } from '../src/platform/beat'
import { PlayerMessage } from '../src/player/commands'
import type { CourseAtTick } from '../src/player/course/course-at-tick'
import { TickRecorder } from '../src/player/tick-recorder'
import { playWorkout } from './shared/played-workout'
import { openRideStore } from './shared/ride-store'
import { Rider } from './shared/rider'

const MOST = 2
const hour = 3600

// Blocks of 20 minutes, and one interval that lasts all day.
const blocks = Array.from({ length: 39 }, (_, index) => ({ from: 20 * index, percent: index % 2 ? 60 : 75 }))
const text = [
  '[COURSE DATA]',
  ...blocks.flatMap(({ from, percent }) => [`${from}\t${percent}`, `${from + 20}\t${percent}`]),
  '[END COURSE DATA]',
  ...['[INTERVAL DATA]', `0\t${13 * hour}\tWorkout`, `0\t${13 * hour}\tAll Day`, '[END INTERVAL DATA]'],
].join('\n')

const clock = new TestClock(Date.now() - 13 * hour * 1000)
const log = { log() {}, logWithIndexing: console.error, logWithoutIndexing() {} } as unknown as TaggedLogger
const store = await openRideStore(undefined, clock, log)

/** Answers what a second cost in each hour, in milliseconds of processor time. */
async function ride(hours: number): Promise<number[]> {
  const rider = new Rider()
  const { player, recording } = await playWorkout({ store, rider, workoutId: 2103, clock, pulse: beatsBy(clock), log, text })
  let course!: CourseAtTick
  const recorder = new TickRecorder(store.loggers, undefined, { getFtp: () => 230, getCourse: () => course, onIntervalSummaryUpdated() {} })
  player.onCourseChange((changed) => recorder.rebuildTracker((course = changed)))
  player.onTick(({ tick, deviceState, targetWatts }) => {
    recorder.markTickPlayed(tick)
    recorder.recordTick(tick, deviceState, targetWatts)
    recorder.onTickToDisplayChanged(tick)
    recorder.notifyTickRecorded(tick)
  })
  player.onControlMessage({ type: PlayerMessage.Play })
  const costs: number[] = []
  for (let played = 0; played < hours; played++) {
    const before = process.cpuUsage()
    for (let second = 0; second < hour; second++) {
      rider.ride()
      clock.pass(1000)
      await turn()
    }
    await recording.flushed()
    const { user, system } = process.cpuUsage(before)
    costs.push((user + system) / 1000 / hour)
  }
  if (recorder.lastPlayedTick !== hours * hour) throw new Error(`The ride stood still at ${recorder.lastPlayedTick}`)
  player.onControlMessage({ type: PlayerMessage.Dispose })
  return costs
}

// A first one, for the engine to know the code.
await ride(3)
const costs = await ride(12)
await store.close()

const [first, last] = [costs[0]!, costs.at(-1)!]
console.log(`A second costs, by the hour: ${costs.map((cost) => cost.toFixed(3)).join(', ')} ms`)
console.log(`${last.toFixed(3)} / ${first.toFixed(3)} = ${(last / first).toFixed(2)} (at most ${MOST})`)
process.exit(last / first > MOST ? 1 : 0)
