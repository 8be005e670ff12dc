// Measures how long the main window takes for a calendar with many planned activities: to load them, to find out each minute which ones
// were missed, to list a day, and to compare a training plan with changes that the web service proposes.
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { DateTime } from 'luxon'
import { autorun } from 'mobx'
import { MessageBus } from '../src/core/bus/message-bus'
import { systemClock } from '../src/core/clock'
import { DefaultLogger } from '../src/core/logging/default-logger'
import type { Services } from '../src/core/services'
import { EntityChangeManager } from '../src/db/changes'
import { Repository } from '../src/db/repository'
import { type MemberRow, member } from '../src/db/tables/member'
import { plannedActivity } from '../src/db/tables/planning'
import { createTestDatabase, sampleRow } from '../src/db/test-database'
import { AdaptationType } from '../src/enums/coaching'
import { MemberService } from '../src/members/member-service'
import { MemberSettingService } from '../src/members/member-settings'
import { CalendarRecurrenceStore } from '../src/planning/calendar-recurrence'
import { AppDbContext } from '../src/planning/context'
import { PlannedActivityService } from '../src/planning/planned-activities'
import { plannedRow } from '../src/planning/test-planning'
import { CalendarData } from '../src/ui/calendar/calendar-data'
import { type AdaptationServices, PlanAdaptationsStore } from '../src/ui/planning/adaptations/store'
import { moveDatabase, openMainWindow } from './shared/main-window'

const FEW = 10_000
const MANY = 20_000
const MOST_GROWTH = 3
const MOST_TICK = 0.01
/** Maximum time for looking at all planned activities for the first time, as a share of the time for loading them. */
const MOST_LOOKING = 0.25
const ROUNDS = 5
const MINUTES = 60
const rider = 7
const [, program, folder] = process.argv as [string, string, string?]

/** Times in milliseconds. */
interface Times {
  load: number
  firstReading: number
  tick: number
  /** Time for listing the activities of a day for the first time. */
  day: number
  /** Time for comparing a training plan with proposed changes, without the time that the web service takes. */
  check: number
}

if (folder) {
  const times = await measure(folder)
  // Exits explicitly, as timers of the application's services would keep this process alive.
  process.stdout.write(JSON.stringify(times), () => process.exit())
} else await compare()

async function compare() {
  const root = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
  try {
    const times: Record<number, Times[]> = { [FEW]: [] as Times[], [MANY]: [] as Times[] }
    for (const count of [FEW, MANY]) await fillDatabase(join(root, `${count}`), count)
    for (let round = 0; round < ROUNDS; round++) {
      for (const count of [FEW, MANY]) {
        const { stdout } = await promisify(execFile)(process.execPath, ['--expose-gc', program, join(root, `${count}`)])
        times[count]!.push(JSON.parse(stdout))
      }
    }
    /** Each measurement is repeated, and the fastest round counts, as other programs on this computer can only make a round slower. */
    const least = (count: number, what: keyof Times) => Math.min(...times[count]!.map((one) => one[what]))
    for (const count of [FEW, MANY]) {
      const load = least(count, 'load')
      const firstReading = least(count, 'firstReading')
      const tick = least(count, 'tick')
      console.log(
        `${count} planned activities: ${load.toFixed(0)} ms to load, ${firstReading.toFixed(0)} ms to find the skipped ones, ${tick.toFixed(3)} ms each minute`,
      )
      const day = least(count, 'day')
      const check = least(count, 'check')
      console.log(`  ${day.toFixed(1)} ms to list a day, ${check.toFixed(1)} ms to compare six weeks with a proposal`)
    }
    const growth = least(MANY, 'load') / least(FEW, 'load')
    const tick = least(MANY, 'tick') / least(MANY, 'firstReading')
    console.log(
      `${MANY} / ${FEW} = ${growth.toFixed(2)} (at most ${MOST_GROWTH}), minute / first reading = ${tick.toFixed(5)} (at most ${MOST_TICK})`,
    )
    const looking = (least(MANY, 'day') + least(MANY, 'check')) / least(MANY, 'load')
    console.log(`(day + proposal) / load = ${looking.toFixed(3)} (at most ${MOST_LOOKING})`)
    if (growth > MOST_GROWTH || tick > MOST_TICK || looking > MOST_LOOKING) process.exitCode = 1
  } finally {
    rmSync(root, { recursive: true })
  }
}

/** Fills a database with two planned activities for each day, up to some weeks from now. A third of the past ones weren't done. */
async function fillDatabase(folder: string, count: number) {
  const connection = await createTestDatabase()
  const changes = new EntityChangeManager(new MessageBus(), console.error)
  const profile = { ...(sampleRow(connection, member) as MemberRow), id: rider, locale: null, roles: [], tzdbIdentifier: 'Europe/Berlin' }
  await new Repository(connection, member, changes).save(profile)
  const last = DateTime.utc().startOf('day').plus({ weeks: 6 })
  const rows = Array.from({ length: count }, (_, at) =>
    plannedRow(`${at}`, { memberId: rider, date: last.minus({ days: Math.floor(at / 2) }), isManualComplete: at % 3 > 0 }),
  )
  await new Repository(connection, plannedActivity, changes).saveBatch(rows)
  await moveDatabase(connection, folder)
}

/** Loads all planned activities with the main window's services, in a separate process, and measures the times. */
async function measure(folder: string): Promise<Times> {
  const services = await openMainWindow(folder, rider)
  const members = services.get(MemberService)
  const planned = services.get(PlannedActivityService)
  const load = await timeOf(() => planned.load())

  const series = services.get(CalendarRecurrenceStore)
  await series.load()
  const calendar = new CalendarData(services.get(AppDbContext), series)
  // Collects garbage first: otherwise the time for listing a day would include cleaning up after the loading.
  globalThis.gc!()
  const day = await timeOf(() => calendar.itemsOn(members.todaysDate!))
  const check = await timeOf(() => checkAdaptations(services, calendar))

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
  return { load, firstReading, tick: ticks.sort((a, b) => a - b)[MINUTES / 2]!, day, check }
}

/**
 * Measures how long it takes to compare a training plan with proposed changes. A simulated web service answers at once, and proposes to
 * change every activity of the next six weeks.
 */
async function checkAdaptations(services: Services, calendar: CalendarData) {
  const db = services.get(AppDbContext)
  const members = services.get(MemberService)
  const weeks = Array.from({ length: 42 }, (_, days) => calendar.plannedOn(members.todaysDate!.plus({ days })))
  const open = weeks.flatMap((activities) => activities.filter(({ isComplete }) => !isComplete))
  const activities = open.map((activity) => activity.clone({ name: 'Easier' }))
  const status = {
    activities,
    annotations: [],
    customPlanId: 'plan',
    adaptationType: AdaptationType.RebuildPlan,
    pendingActivities: activities.map(({ id }) => id),
    phaseEndDate: activities.at(-1)!.date,
    deletedPlannedActivitiesRampTestDays: [],
  }
  const store = new PlanAdaptationsStore(
    {
      db,
      members,
      calendar,
      settings: services.get(MemberSettingService),
      log: new DefaultLogger('bench'),
      coaching: { adaptStatus: async () => status },
      days: { fetchPeriodStatuses: async () => {} },
    } as unknown as AdaptationServices,
    { now: () => Date.now(), after: (_, work) => systemClock.after(0, work) },
  )
  await store.adaptStatusCheck(true)
  if (store.eventPairs.filter(({ toActivity }) => toActivity).length !== activities.length) throw new Error('The proposal was not compared')
}

async function timeOf(work: () => unknown) {
  const start = performance.now()
  await work()
  return performance.now() - start
}
