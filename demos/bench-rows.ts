// Measures how much memory and time the main window needs to load a member's rides and all workouts from the database, compared with the
// plain rows that SQLite returns.
import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { DateTime, Duration } from 'luxon'
import { MessageBus } from '../src/core/bus/message-bus'
import { EntityChangeManager } from '../src/db/changes'
import { IDbConnection } from '../src/db/connection'
import { QueryBuilder } from '../src/db/query-builder'
import { type Keyed, Repository } from '../src/db/repository'
import { workouts } from '../src/db/seed/catalogue'
import type { TableShape } from '../src/db/shapes'
import { type MemberRow, member } from '../src/db/tables/member'
import { type WorkoutRecordRow, workoutRecord } from '../src/db/tables/rides'
import { workout } from '../src/db/tables/workouts'
import { createTestDatabase, sampleRow } from '../src/db/test-database'
import { WorkoutRecordService } from '../src/domain/rides/workout-record-service'
import { WorkoutRecordStore } from '../src/domain/rides/workout-record-store'
import { WorkoutService } from '../src/domain/workouts/services'
import { WorkoutStore } from '../src/domain/workouts/stores'
import { ActivityType } from '../src/enums/activity'
import { moveDatabase, openMainWindow } from './shared/main-window'

const RIDES = 10_000
const WORKOUTS = 8_000
const MOST_MEMORY = 1.5
const MOST_TIME = 3
const ROUNDS = 4
const rider = 7
const [, program, way, folder] = process.argv as [string, string, string?, string?]

interface Need {
  megabytes: number
  milliseconds: number
}
interface Holder {
  load(): Promise<void>
  readonly entityList: readonly unknown[]
}
/** Keeps the loaded objects in use, so that they aren't garbage-collected before the memory is measured. */
const kept: unknown[] = []

if (folder) {
  const need = await (way === 'held' ? hold : read)(folder)
  // Exits explicitly, as timers of the application's services would keep this process alive.
  process.stdout.write(JSON.stringify(need), () => process.exit())
} else await compare()

async function compare() {
  const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
  try {
    await fillDatabase(folder)
    const needs = { read: [] as Need[], held: [] as Need[] }
    for (let round = 0; round < ROUNDS; round++) {
      for (const way of ['read', 'held'] as const) {
        const { stdout } = await promisify(execFile)(process.execPath, ['--expose-gc', program, way, folder])
        needs[way].push(JSON.parse(stdout))
      }
    }
    /** Each measurement is repeated, and the fastest round counts, as other programs on this computer can only make a round slower. */
    const least = (way: keyof typeof needs, what: keyof Need) => Math.min(...needs[way].map((need) => need[what]))
    const ratio = (what: keyof Need) => least('held', what) / least('read', what)
    for (const way of ['read', 'held'] as const) {
      console.log(
        `${RIDES} rides and ${WORKOUTS} workouts ${way}: ${least(way, 'megabytes').toFixed(1)} MB, ${least(way, 'milliseconds').toFixed(0)} ms`,
      )
    }
    const memory = ratio('megabytes')
    const time = ratio('milliseconds')
    console.log(`held / read = ${memory.toFixed(2)} in memory (at most ${MOST_MEMORY}), ${time.toFixed(2)} in time (at most ${MOST_TIME})`)
    if (memory > MOST_MEMORY || time > MOST_TIME) process.exitCode = 1
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Fills a database with many copies of each workout that the application contains, and with rides of some years. */
async function fillDatabase(folder: string) {
  const connection = await createTestDatabase()
  const save = <R extends Keyed>(table: TableShape<R>, count: number, row: (at: number) => R) =>
    new Repository(connection, table, new EntityChangeManager(new MessageBus(), console.error)).saveBatch(
      Array.from({ length: count }, (_, at) => row(at)),
    )
  await save(member, 1, () => ({ ...(sampleRow(connection, member) as MemberRow), id: rider, locale: null, roles: [] }))
  await save(workout, WORKOUTS, (at) => {
    const one = workouts[at % workouts.length]!
    return { ...one, id: at + 1, name: `${one.name} ${at}` }
  })
  const empty = Object.fromEntries(Object.keys(workoutRecord.columns).map((column) => [column, null])) as unknown as WorkoutRecordRow
  await save(workoutRecord, RIDES, (at) => {
    const dateTime = DateTime.utc(2012).plus({ hours: 11 * at })
    return {
      ...empty,
      id: randomUUID(),
      memberId: rider,
      workoutId: 1 + (at % WORKOUTS),
      dateTime,
      updated: dateTime.plus({ hours: 2 }),
      duration: Duration.fromObject({ minutes: 60 }),
      activeDuration: Duration.fromObject({ minutes: 59 }),
      activityType: ActivityType.Cycling,
      clientSupportLevel: 107,
      stressEstimateType: 0,
      os: '12',
      appVersion: '1.0.0.0',
      ftp: 250,
      originalFtp: 250,
      averagePower: 180.5,
      normalizedPower: 195.25,
      kj: 650,
      tss: 61.5,
      distance: 31_250.5,
      notes: at % 4 ? null : 'Legs were heavy at first, then it went well.',
      imagesLastGenerated: dateTime,
      isStable: true,
      isSynchronized: true,
      hasPowerData: true,
      useInTssScore: true,
      isDeleted: false,
      isOutside: false,
      excludeFromPRs: false,
      excludeFromAiFtp: false,
      excludeFromProgressionHistory: false,
      hasPathCoordinates: false,
      isManualMatch: false,
    }
  })
  await moveDatabase(connection, folder)
}

/** Loads rides and workouts with the main window's services, in a separate process, and measures time and memory. */
async function hold(folder: string) {
  const services = await openMainWindow(folder, rider)
  const ofRides = [WorkoutRecordService, WorkoutRecordStore].map((type) => services.get<Holder>(type))
  const ofWorkouts = [WorkoutService, WorkoutStore].map((type) => services.get<Holder>(type))
  const need = await measure(() => Promise.all([...ofRides, ...ofWorkouts].map((holder) => holder.load())))
  const counts = [...ofRides, ...ofWorkouts].map((holder) => holder.entityList.length)
  if (`${counts}` !== `${[RIDES, RIDES, WORKOUTS, WORKOUTS]}`) throw new Error(`Not all rows are held: ${counts}`)
  return need
}

async function read(folder: string) {
  const connection = (await openMainWindow(folder, rider)).get(IDbConnection)
  const queries = [new QueryBuilder(workoutRecord), new QueryBuilder(workout)].map((builder) => builder.buildAllQuery())
  return measure(() => Promise.all(queries.map(({ sql }) => connection.repositoryReadStatement(sql))))
}

/**
 * Measures how much processor time the function `work` takes and how much memory stays in use after it. Other programs influence processor
 * time less than elapsed time.
 */
async function measure(work: () => Promise<unknown>): Promise<Need> {
  const before = usedMemory()
  const start = process.cpuUsage()
  kept.push(await work())
  const { user, system } = process.cpuUsage(start)
  return { megabytes: (usedMemory() - before) / 2 ** 20, milliseconds: (user + system) / 1000 }
}

function usedMemory() {
  for (let round = 0; round < 3; round++) globalThis.gc!()
  return process.memoryUsage().heapUsed
}
