// How the time grows in which the main window loads what a member has planned, and what each minute takes of it while a screen
// follows which of it was skipped.
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { DateTime } from 'luxon'
import { autorun } from 'mobx'
import { MessageBus } from '../src/core/bus/message-bus'
import { EntityChangeManager } from '../src/db/changes'
import { Repository } from '../src/db/repository'
import { type Member, member } from '../src/db/tables/member'
import { plannedActivity } from '../src/db/tables/planning'
import { createTestDatabase, sampleRow } from '../src/db/test-database'
import { MemberService } from '../src/members/member-service'
import { PlannedActivityService } from '../src/planning/planned-activities'
import { plannedRow } from '../src/planning/test-planning'
import { moveDatabase, openMainWindow } from './shared/main-window'

const [FEW, MANY] = [10_000, 20_000]
const MOST_GROWTH = 3
const MOST_TICK = 0.01
const ROUNDS = 5
const MINUTES = 60
const rider = 7
const [, program, folder] = process.argv as [string, string, string?]

/** In milliseconds. */
interface Times {
  load: number
  firstReading: number
  tick: number
}

if (folder) {
  const times = await measure(folder)
  // Services go on asking and waiting.
  process.stdout.write(JSON.stringify(times), () => process.exit())
} else await compare()

async function compare() {
  const root = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
  try {
    const times = { [FEW]: [] as Times[], [MANY]: [] as Times[] }
    for (const count of [FEW, MANY]) await fillDatabase(join(root, `${count}`), count)
    for (let round = 0; round < ROUNDS; round++) {
      for (const count of [FEW, MANY]) {
        const { stdout } = await promisify(execFile)(process.execPath, [program, join(root, `${count}`)])
        times[count]!.push(JSON.parse(stdout))
      }
    }
    /** Whatever else this computer does only makes a round slower. */
    const least = (count: number, what: keyof Times) => Math.min(...times[count]!.map((one) => one[what]))
    for (const count of [FEW, MANY]) {
      const [load, firstReading, tick] = [least(count, 'load'), least(count, 'firstReading'), least(count, 'tick')]
      console.log(
        `${count} planned activities: ${load.toFixed(0)} ms to load, ${firstReading.toFixed(0)} ms to find the skipped ones, ${tick.toFixed(3)} ms each minute`,
      )
    }
    const growth = least(MANY, 'load') / least(FEW, 'load')
    const tick = least(MANY, 'tick') / least(MANY, 'firstReading')
    console.log(
      `${MANY} / ${FEW} = ${growth.toFixed(2)} (at most ${MOST_GROWTH}), minute / first reading = ${tick.toFixed(5)} (at most ${MOST_TICK})`,
    )
    if (growth > MOST_GROWTH || tick > MOST_TICK) process.exitCode = 1
  } finally {
    rmSync(root, { recursive: true })
  }
}

/** Two a day, up to some weeks from now. A third of them was never done. */
async function fillDatabase(folder: string, count: number) {
  const connection = await createTestDatabase()
  const changes = new EntityChangeManager(new MessageBus(), console.error)
  const profile = { ...(sampleRow(connection, member) as Member), id: rider, locale: null, roles: [], tzdbIdentifier: 'Europe/Berlin' }
  await new Repository(connection, member, changes).save(profile)
  const last = DateTime.utc().startOf('day').plus({ weeks: 6 })
  const rows = Array.from({ length: count }, (_, at) =>
    plannedRow(`${at}`, { memberId: rider, date: last.minus({ days: Math.floor(at / 2) }), isManualComplete: at % 3 > 0 }),
  )
  await new Repository(connection, plannedActivity, changes).saveBatch(rows)
  await moveDatabase(connection, folder)
}

/** In a process of its own, with what the main window has. */
async function measure(folder: string): Promise<Times> {
  const services = await openMainWindow(folder, rider)
  const [members, planned] = [services.get(MemberService), services.get(PlannedActivityService)]
  const load = await timeOf(() => planned.load())

  let skipped = 0
  const firstReading = await timeOf(() => {
    autorun(() => (skipped = planned.entityList.filter(({ isSkipped }) => isSkipped).length))
  })
  const noon = members.today!.set({ hour: 12 })
  const ticks: number[] = []
  for (let minutes = 0; minutes < MINUTES; minutes++) {
    ticks.push(await timeOf(() => members.setUtcToday(noon.plus({ minutes }))))
  }
  const before = skipped
  members.setUtcToday(noon.plus({ days: 3 }))
  if (before === 0 || skipped <= before) throw new Error(`${before} were skipped, and three days later ${skipped}`)
  return { load, firstReading, tick: ticks.sort((a, b) => a - b)[MINUTES / 2]! }
}

async function timeOf(work: () => unknown) {
  const start = performance.now()
  await work()
  return performance.now() - start
}
