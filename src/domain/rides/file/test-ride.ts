import { FileSystem } from '../../../core/files/file-system'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { type Files, filesUnder } from '../../../platform/node/files'
import { emptySecond, type RideSecond } from './ride-lines'
import { InProgressRideTickWriter } from './ride-tick-writer'

/** For tests: one second of a ride at 150 W. `others` replaces single values. */
export const second = (ticks: number, others: Partial<RideSecond> = {}): RideSecond => ({
  ...emptySecond(ticks),
  cadence: 90,
  power: 150,
  speed: 30,
  targetPower: 150,
  startTargetPower: 150,
  time: new Date(Date.UTC(2024, 2, 5, 18, 4, ticks)),
  ...others,
})

export function writerOn(files: Files, previous: ConstructorParameters<typeof InProgressRideTickWriter>[1] = null) {
  const lines: string[] = []
  const log = { logWithIndexing: (line: string) => void lines.push(line) } as unknown as TaggedLogger
  return { writer: new InProgressRideTickWriter('ride', previous, new FileSystem(files), log), lines }
}

/** For tests of a crash: records a ride without end, until the process is killed. */
export async function rideOn(dataDirectory: string) {
  const { writer } = writerOn(filesUnder(dataDirectory))
  await writer.createWriteFileStream()
  await writer.appendInitialData({ sparsePoints: [{ seconds: 0, ftpPercent: 60 }], intervals: [] })
  for (let tick = 0; ; tick++) await writer.appendWorkoutData(second(tick))
}
