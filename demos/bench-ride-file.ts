// Measures how much longer it takes to read and rewrite the file of a 12-hour ride than that of a 6-hour ride.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { FileSystem } from '../src/core/files/file-system'
import { fillIntervalGaps } from '../src/domain/rides/course'
import { RideFileRewriter } from '../src/domain/rides/file/rewrite-ride-file'
import { ActivityDataService, type RideFileContent, rideFileText } from '../src/domain/rides/file/ride-file'
import { TickStatus } from '../src/domain/rides/file/ride-lines'
import type { RideRow } from '../src/domain/rides/ride-storage'
import { filesUnder } from '../src/platform/node/files'

const MOST = 3
const ROUNDS = 8
const folder = await mkdtemp(join(tmpdir(), 'glimmerfenn-bench-'))
const files = new FileSystem(filesUnder(folder))
const rides = new ActivityDataService(files)
const storage = { save: ({ id }: RideRow, data: RideFileContent) => files.write(rides.toDataFilePath(id), rideFileText(data)) }
const silent = { logWithIndexing() {}, logWithoutIndexing() {} }
const rewriter = new RideFileRewriter({ makeTaggedLogger: () => silent as any }, rides, storage)

/** Records a ride of so many hours with an interval every five minutes. Once an hour the rider goes back by a minute in the workout. */
async function record(hours: number) {
  const seconds = hours * 3600
  const percentAt = (tick: number) => (Math.floor(tick / 300) % 2 ? 95 : 55)
  const starts = Array.from({ length: seconds / 300 }, (_, at) => at * 300)
  const sparsePoints = starts.flatMap((start) => [start, start + 300].map((second) => ({ seconds: second, ftpPercent: percentAt(start) })))
  const named = starts.map((start, at) => ({ start, end: start + 300, name: `Interval ${at + 1}`, isTest: false }))
  const whole = { start: 0, end: seconds, name: 'Workout', isTest: false }
  const course = { workoutId: 1, intensity: 100, sparsePoints, intervals: fillIntervalGaps([whole, ...named], sparsePoints) }
  const ticks = Array.from({ length: seconds }, (_, tick) => tick)
  const ridden = ticks.flatMap((tick) => (tick % 3600 === 3599 ? ticks.slice(tick - 60, tick + 1) : tick))
  await storage.save(
    { id: `${hours}` },
    {
      sparseCourseData: sparsePoints,
      courseIntervalData: course.intervals,
      workoutData: ridden.map((tick) => ({
        ticks: tick,
        cadence: 85 + (tick % 10),
        heartRate: 130 + (tick % 20),
        power: percentAt(tick) * 2.5 + (tick % 13),
        speed: 30 + (tick % 7) / 10,
        targetPower: percentAt(tick) * 2.5,
        distance: 0,
        startTargetPower: percentAt(tick) * 2.5,
        latitude: null,
        longitude: null,
        altitude: null,
        status: TickStatus.None,
        time: new Date(tick * 1000),
        rrIntervals: [430, 445],
      })),
      intervalData: [],
    },
  )
  return async () => {
    const start = performance.now()
    await rewriter.rewriteRideFile(`${hours}`, course, 250)
    return performance.now() - start
  }
}

const half = await record(6)
const full = await record(12)
const times: [number, number][] = []
for (let round = 0; round < ROUNDS; round++) times.push([await half(), await full()])
await rm(folder, { recursive: true })

/** Each measurement is repeated, and the fastest round counts, as other programs on this computer can only make a round slower. */
const fastest = (of: 0 | 1) => Math.min(...times.map((time) => time[of]))
const ratio = fastest(1) / fastest(0)
console.log(`Read and rewritten: 6 hours in ${fastest(0).toFixed(0)} ms, 12 hours in ${fastest(1).toFixed(0)} ms`)
console.log(`12 hours / 6 hours = ${ratio.toFixed(2)} (at most ${MOST})`)
if (ratio > MOST) process.exitCode = 1
