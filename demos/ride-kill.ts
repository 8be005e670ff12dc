// Kills the process of a ride at random moments, and repairs the ride's file. Each ride must be stored up to the last second before that,
// and must continue with the next one. npm run ride:kill -- 50 does that 50 times. With --app, the ride is in the minimised main window,
// whose page, Node process, browser and main process are killed in turn.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { DateTime } from 'luxon'
import { systemClock, TestClock } from '../src/core/clock'
import { dataDirectory } from '../src/core/files/data-directory'
import type { TaggedLogger } from '../src/core/logging/tagged-logger'
import { FtpTestWorkouts } from '../src/domain/ftp'
import type { RideData } from '../src/domain/rides/file/ride-file'
import { TickStatus } from '../src/domain/rides/file/ride-lines'
import { beats, beatsBy } from '../src/platform/node/beat'
import { type ControlMessage, PlayerMessage } from '../src/player/commands'
import { killInApplication } from './shared/kill-application'
import { playWorkout } from './shared/played-workout'
import { openRideStore } from './shared/ride-store'
import { Rider } from './shared/rider'

const { Pause, Play, Save, Seek } = PlayerMessage
/**
 * Kinds of rides, each with what the rider does in every second after the third one. The ride's process is killed at some moment in
 * between.
 */
const kinds: Record<string, { workoutId?: number; at(second: number): ControlMessage | undefined }> = {
  ride: { at: () => undefined },
  'ramp test': { workoutId: FtpTestWorkouts.RampTest, at: () => undefined },
  pause: { at: (second) => ({ type: second % 4 < 2 ? Pause : Play }) },
  rewind: { at: (second) => (second % 4 === 0 ? { type: Seek, tick: second - 3 } : undefined) },
  save: { at: (second) => (second > 5 ? { type: Save } : undefined) },
}
const usual = 2103
/**
 * Errors go to standard error, which the parent process passes through. Standard output of a
 * ride's process must carry nothing but its reports, as the parent reads them line by line.
 */
const silent = { log() {}, logWithIndexing: console.error, logWithoutIndexing() {} } as unknown as TaggedLogger

/** Rides in the process that will be killed. Reports each second that was played. */
async function rideUntilKilled(folder: string, kind: string) {
  const { workoutId = usual, at } = kinds[kind]!
  const store = await openRideStore(folder, systemClock, silent)
  const rider = new Rider()
  const { player } = await playWorkout({ store, rider, workoutId, clock: systemClock, pulse: beats, log: silent, guid: 'ride' })
  rider.ride()
  player.onControlMessage({ type: Play })
  // Writes synchronously, so that a reported second has left the process before the ride goes on
  // and a kill can't lose it in a buffer.
  player.onTick(({ tick }) => writeSync(1, `${tick}\n`))
  for (let second = 1; ; second++) {
    await wait(1000)
    rider.ride()
    // Counts seconds of this loop, not ticks of the player. A 'pause' ride pauses at 4 and 5 and
    // plays at 6 and 7, 'rewind' seeks at 8 back to tick 5, and 'save' saves from 6 on. The loop
    // has no end of its own.
    const message = second > 3 && at(second)
    if (message) player.onControlMessage(message)
    if (message && message.type === Save) writeSync(1, 'saved\n')
  }
}

async function killOne(template: string, kind: string): Promise<string | undefined> {
  const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-kill-'))
  try {
    await cp(template, folder, { recursive: true })
    // Starts this same script again with 'ride' as its first argument, which leads to
    // `rideUntilKilled`.
    const child = spawn(process.execPath, [process.argv[1]!, 'ride', folder, kind], { stdio: ['ignore', 'pipe', 'inherit'] })
    // Listens before the kill, so that the event can't be missed. Unlike 'exit', 'close' comes
    // only after the output pipe has ended, when the last reports have arrived.
    const closed = once(child, 'close')
    // Stays -1 if no second was reported, which is also what `check` takes as the last second of
    // an empty ride.
    let told = -1
    const begun = new Promise<void>((resolve) =>
      createInterface(child.stdout).on('line', (line) => {
        // A ride of the kind 'save' counts as begun with its first save, the others with their
        // first second. Further calls of `resolve` do nothing.
        if (kind !== 'save' || line === 'saved') resolve()
        if (line !== 'saved') told = Number(line)
      }),
    )
    // If the process ends by itself before it has begun, `begun` never resolves. `closed` then
    // lets the check go on and report what it finds.
    await Promise.race([begun, closed])
    // A save is over quickly, so the kill has to follow its report within 150 ms to hit it. Other
    // rides are killed at any time within ten seconds.
    await wait(Math.random() * (kind === 'save' ? 150 : 10_000))
    child.kill('SIGKILL')
    await closed
    // The await is needed: without it, `finally` would remove the folder while the check still
    // reads it.
    return await check(folder, kind, told)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/**
 * Repairs the file of a killed ride and compares it with the seconds that were reported before. Returns a description of the fault, if any.
 */
async function check(folder: string, kind: string, told: number): Promise<string | undefined> {
  const steps = new TestClock(Date.now())
  const store = await openRideStore(folder, steps, silent)
  const { rides, rideFiles } = store
  const offered = await store.repair()

  try {
    const record = await rides.find('ride')
    const left = await rideFiles.readData('ride')
    // Paused entries are left out, as they would break the plain count of ridden seconds.
    const ridden = (data: RideData) => data.workoutData.filter(({ status }) => status !== TickStatus.Paused).map(({ ticks }) => ticks)
    const last = ridden(left).at(-1) ?? -1
    // Each second must equal its position: 0, 1, 3 fails at the gap and 0, 1, 1 at the repetition.
    // An empty list passes.
    const isWhole = (ticks: number[]) => ticks.every((tick, at) => tick === at)
    if (!record?.isStable) return 'its record is not there or not stable'
    if (!isWhole(ridden(left))) return `seconds are missing or twice: ${ridden(left)}`
    // The kill can fall between storing a second and reporting it. After a report of 7, both 7 and
    // 8 are therefore right.
    if (last !== told && last !== told + 1) return `it was killed after second ${told}, and ends with ${last}`
    if (kind === 'ramp test') return undefined
    if (kind !== 'save' && offered !== 'ride') return "it isn't offered to be resumed"
    await rides.markInUse('ride')
    const ride = { store, rider: new Rider(), workoutId: usual, clock: steps, pulse: beatsBy(steps), log: silent }
    const { player, recording } = await playWorkout({ ...ride, guid: 'ride', resumed: left })
    player.onControlMessage({ type: Play })
    // The player's beats come from the test clock, so three seconds pass here without waiting.
    steps.pass(3000)
    player.onControlMessage({ type: Save })
    // The file is read again next, so everything recorded has to be written first.
    await recording.flushed()
    const resumed = ridden(await rideFiles.readData('ride'))
    const { isStable, duration } = (await rides.find('ride'))!
    // With a last second of 9, the ride held ten seconds, 0 to 9. Three more make 13 entries, 0 to
    // 12, which is last + 4, while the stored duration has to be 12, or last + 3.
    if (!isWhole(resumed) || resumed.length !== last + 4) return `after second ${last} it was resumed with ${resumed.slice(last + 1)}`
    return isStable && duration.as('seconds') === last + 3 ? undefined : 'the resumed ride is not stored'
  } finally {
    await store.close()
  }
}

const [first, ...others] = process.argv.slice(2)
if (first === 'ride') await rideUntilKilled(others[0]!, others[1]!)
else if (first === '--app') {
  const faults = await killInApplication(usual, silent)
  for (const fault of faults) console.error(fault)
  process.exit(faults.length ? 1 : 0)
} else {
  const count = Number(first ?? 50)
  const template = mkdtempSync(join(tmpdir(), 'glimmerfenn-kill-'))
  const empty = await openRideStore(undefined, systemClock, silent)
  // Closes the store before its files are copied into the template. Each ride then starts from a
  // copy of the template.
  await empty.close()
  mkdirSync(dataDirectory(template), { recursive: true })
  await cp(empty.data, dataDirectory(template), { recursive: true })
  const names = Object.keys(kinds)
  const started = DateTime.now()
  let next = 0
  let failures = 0
  async function killOnes() {
    // Four loops share `next`. Taking a number and raising it happens without an await in between,
    // so no number is ridden twice. The kinds take turns: 50 rides are ten of each.
    for (let at = next++; at < count; at = next++) {
      const kind = names[at % names.length]!
      const fault = await killOne(template, kind)
      if (fault) failures++
      if (fault) console.error(`${kind}: ${fault}`)
    }
  }
  // Calls `killOnes` four times, so that up to four rides run at once.
  await Promise.all(Array.from({ length: 4 }, killOnes))
  rmSync(template, { recursive: true })
  console.log(
    `${count} rides killed within ${Math.round(-started.diffNow('seconds').seconds)} s, ${count - failures} of them whole and resumable`,
  )
  process.exit(failures ? 1 : 0)
}
