// Measures how much processor time the application needs for each second of a ride, in the first hour and in the twelfth.
import { setImmediate as turn } from 'node:timers/promises'
import { autorun } from 'mobx'
import { TestClock } from '../src/core/clock'
import type { TaggedLogger } from '../src/core/logging/tagged-logger'
import { beatsBy } from '../src/platform/node/beat'
import { PowerGaugeModel, playerGauge } from '../src/player/view-model/power-gauge'
import { playWorkout } from './shared/played-workout'
import { openScreen } from './shared/player-screen'
import { openRideStore } from './shared/ride-store'
import { Rider } from './shared/rider'

const MOST = 2
const hour = 3600

// A workout with a new target every 20 minutes, but with a single interval of several hours.
const blocks = Array.from({ length: 39 }, (_, index) => ({ from: 20 * index, percent: index % 2 ? 60 : 75 }))
const text = [
  '[COURSE DATA]',
  ...blocks.flatMap(({ from, percent }) => [`${from}\t${percent}`, `${from + 20}\t${percent}`]),
  '[END COURSE DATA]',
  '[INTERVAL DATA]',
  `0\t${13 * hour}\tWorkout`,
  `0\t${13 * hour}\tAll Day`,
  '[END INTERVAL DATA]',
].join('\n')

const clock = new TestClock(Date.now() - 13 * hour * 1000)
const log = { log() {}, logWithIndexing: console.error, logWithoutIndexing() {} } as unknown as TaggedLogger
const store = await openRideStore(undefined, clock, log)

/** Plays a ride of so many hours. Returns for each hour how many milliseconds of processor time one second of the ride took. */
async function rideFor(hours: number): Promise<number[]> {
  const rider = new Rider()
  const { player: ride, recording } = await playWorkout({ store, rider, workoutId: 2103, clock, pulse: beatsBy(clock), log, text })
  const screen = openScreen({ player: ride, store, clock }, { workoutId: 2103, isResumed: false, log, tell() {} })
  const { player } = screen
  // Reads the values that the ride's screen draws again each second, so that their computation is measured too.
  const gauge = new PowerGaugeModel(playerGauge(player))
  const end = autorun(() => {
    const { displayedTicksLeftInInterval, remainingTicks, isExtendIntervalAvailable, canSkipToNextInterval, currentPreviewIntervalIndex } =
      player
    void [displayedTicksLeftInInterval, remainingTicks, isExtendIntervalAvailable, canSkipToNextInterval, currentPreviewIntervalIndex]
    void [gauge.color, gauge.averageIntervalPowerPercent, player.workoutSummary.summary, player.recordedTicks.length]
  })
  rider.ride()
  player.countdown.skipCountdown()
  player.play()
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
  if (player.lastPlayedTick !== hours * hour) throw new Error(`The ride stood still at ${player.lastPlayedTick}`)
  end()
  player.dispose()
  return costs
}

// The first ride isn't measured, as the JavaScript engine is still optimising the code.
await rideFor(3)
const costs = await rideFor(12)
await store.close()

const first = costs[0]!
const last = costs.at(-1)!
console.log(`A second costs, by the hour: ${costs.map((cost) => cost.toFixed(3)).join(', ')} ms`)
console.log(`${last.toFixed(3)} / ${first.toFixed(3)} = ${(last / first).toFixed(2)} (at most ${MOST})`)
process.exit(last / first > MOST ? 1 : 0)
