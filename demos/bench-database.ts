// Measures how much longer a write to the database takes while another window reads, and how much longer a line of a ride's file takes
// while the same page runs a long query.
import { fileURLToPath } from 'node:url'
import type { DateTime as LuxonDateTime } from 'luxon'
import { dataDirectory } from '../src/core/files/data-directory'
import { archiveName, unpackArchive } from '../src/db/archive'
import { emptySecond, rideSecondLine } from '../src/domain/rides/file/ride-lines'
import { TransactionDocumentRegistry } from '../src/main/lease/transaction-document-registry'
import { TransactionLockQueue } from '../src/main/lease/transaction-lock-queue'
import type { AppDbContext } from '../src/planning/context'
import type { Machine } from '../src/platform/machine'
import { app } from '../src/platform/main/app'
import { ipc } from '../src/platform/main/ipc'
import { inScratch, openWindow, runIn } from './shared/scratch'

// Global variables of a window's page, for the functions of this file that run there.
declare const db: AppDbContext
declare const DateTime: typeof LuxonDateTime
declare const machine: Machine
declare let isReading: boolean

const MOST = 3
const ROUNDS = 7

/** A database query that counts up to a number, and so keeps the database busy for a time that can be chosen. */
const countTo = 'WITH RECURSIVE n(i) AS (SELECT COUNT(*) FROM Trainer UNION ALL SELECT i + 1 FROM n WHERE i < ?) SELECT COUNT(*) FROM n'

await inScratch(async () => {
  await unpackArchive(fileURLToPath(new URL(`../${archiveName}`, import.meta.url)), dataDirectory(app.userData))
  const documents = new TransactionDocumentRegistry(new TransactionLockQueue())
  ipc.handle('aquire-transaction-lock', (from) => documents.acquire(from))
  ipc.handle('release-transaction-lock', (from, lease) => documents.release(from, lease))
  const [writer, reader] = await Promise.all([openWindow('database', true, 'db'), openWindow('database', true, 'db')])

  const write = () =>
    runIn(writer, async () => {
      const times: number[] = []
      for (let count = 0; count < 20; count++) {
        const start = performance.now()
        await db.globalSettings.save({ id: 'bench', value: `${count}`, updated: DateTime.utc() })
        times.push(performance.now() - start)
      }
      return times
    })

  const startReading = (steps: number) =>
    runIn(
      reader,
      (countTo, steps) => {
        isReading = true
        const read = async () => {
          while (isReading) await db.connection.readStatement(countTo, [steps])
        }
        // Starts several reads at once, so that the next one already waits when one ends and the database is never idle.
        for (let count = 0; count < 3; count++) void read()
      },
      countTo,
      steps,
    )
  const stopReading = () => runIn(reader, () => void (isReading = false))

  const line = rideSecondLine.write({ ...emptySecond(1234), cadence: 90, heartRate: 151, power: 243, speed: 34.2, targetPower: 240 })
  /**
   * Measures how long it takes to write a line of a ride's file while the page runs a query that counts to `steps`. With 0 there's no
   * query, and several lines are written.
   */
  const record = (steps = 0) =>
    runIn(
      writer,
      async (line, countTo, steps) => {
        const file = await machine.files.open('ride.txt', 'a')
        const start = performance.now()
        let isQuerying = steps > 0
        const query = isQuerying && db.connection.readStatement(countTo, [steps]).finally(() => (isQuerying = false))
        const times: number[] = []
        do {
          const start = performance.now()
          await file.write(line)
          times.push(performance.now() - start)
          await new Promise((resolve) => setTimeout(resolve, 10))
        } while (isQuerying || (!query && times.length < 50))
        await query
        await file.close()
        return { times, duration: performance.now() - start }
      },
      line,
      countTo,
      steps,
    )

  await write()
  const trial = 3_000_000
  const second = Math.round((trial * 1000) / (await record(trial)).duration)
  const times = { alone: [] as number[], besideReader: [] as number[], line: [] as number[], besideQuery: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    times.alone.push(...(await write()))
    await startReading(second / 10)
    times.besideReader.push(...(await write()))
    await stopReading()
    times.line.push(...(await record()).times)
    times.besideQuery.push(...(await record(second)).times)
  }

  const median = (of: keyof typeof times) => times[of].sort((a, b) => a - b)[times[of].length >> 1]!
  const compare = (what: string, without: keyof typeof times, beside: keyof typeof times, circumstance: string) => {
    console.log(`${what}: ${median(without).toFixed(1)} ms alone, ${median(beside).toFixed(1)} ms ${circumstance}`)
    return median(beside) / median(without)
  }
  const ofWrites = compare('A single write', 'alone', 'besideReader', 'while another window reads without pause')
  const ofLines = compare("A line of a ride's file", 'line', 'besideQuery', 'while its page runs a query of a second')
  console.log(`beside / alone = ${ofWrites.toFixed(2)} for writes and ${ofLines.toFixed(2)} for lines (each at most ${MOST})`)
  if (ofWrites > MOST || ofLines > MOST) process.exitCode = 1
})
