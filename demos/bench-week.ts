// Measures how long the main window takes to draw a week of the calendar, and whether that depends on how much else is on the member's
// calendar.
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startWebService } from '../standins/web-service/server'
import display from '../tests/display'
import { goFirst, inPage, logIn, openTools, spawnApplication, whenAtHome } from './shared/application'

const CARDS = 42
const RIDES = 4_000
const PLANNED = 20_000
const MOST = 1.5
const ROUNDS = 15

/** Global object of the main window's page from which its services can be got by name, such as the one for the member's profile. */
declare const services: { get(name: symbol): any }

const folder = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
const data = join(folder, 'desktop-Development')
const profile = join(`${data}-user`, 'browser')

/**
 * Runs in the main window's page: fills an empty week of the calendar. Half of its cards are planned activities, half are completed rides.
 */
async function planWeek(cards: number): Promise<string> {
  const db = services.get(Symbol.for('AppDbContext'))
  const monday = services.get(Symbol.for('MemberService')).todaysDate.startOf('week').plus({ weeks: 30 })
  const plan = db.plannedActivities.whole.find((one: any) => one.workoutId && !one.openType)
  const ride = db.workoutRecords.whole[0]
  const half = Array.from({ length: cards / 2 }, (_, at) => monday.plus({ days: at % 7 }))
  const alone = { customPlanId: null, workoutRecordId: null, isManualComplete: false }
  await db.plannedActivities.saveBatch(half.map((date) => ({ ...plan.edited, ...alone, id: crypto.randomUUID(), date })))
  const rides = half.map((date) => ({ ...ride.edited, id: crypto.randomUUID(), dateTime: date.plus({ hours: 12 }) }))
  await db.workoutRecords.saveBatch(rides)
  return monday.toISODate()
}

/** Runs in the main window's page: adds years of rides and planned activities outside of the measured week. */
async function fillYears(rides: number, planned: number) {
  const db = services.get(Symbol.for('AppDbContext'))
  const { todaysDate } = services.get(Symbol.for('MemberService'))
  const plan = db.plannedActivities.whole.find((one: any) => one.workoutId && !one.openType)
  const ride = db.workoutRecords.whole[0]
  const ofPlans = Array.from({ length: planned }, (_, at) => ({
    ...plan.edited,
    id: crypto.randomUUID(),
    workoutRecordId: null,
    date: todaysDate.minus({ days: 10 + Math.floor(at / 5) }),
  }))
  await db.plannedActivities.saveBatch(ofPlans)
  const ofRides = Array.from({ length: rides }, (_, at) => ({
    ...ride.edited,
    id: crypto.randomUUID(),
    dateTime: todaysDate.minus({ days: 10 + at }),
  }))
  await db.workoutRecords.saveBatch(ofRides)
}

/**
 * Runs in the main window's page: draws the week several times. Returns for each time the milliseconds until all cards had their positions.
 */
async function drawWeek(day: string, cards: number, rounds: number): Promise<number[]> {
  const panels = services.get(Symbol.for('NavigationStore'))
  const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time))
  const shown = () => document.querySelectorAll('ol > li ul > li')
  const times: number[] = []
  // The first 8 rounds aren't measured, as nothing is in the caches yet.
  for (let round = -8; round < rounds; round++) {
    const start = performance.now()
    const end = new Promise<number>((resolve) => {
      const observer = new MutationObserver(() => {
        if (shown().length < cards) return
        observer.disconnect()
        // Reading the position of a card makes the browser compute the layout at once, so that the measured time includes it.
        shown()[cards - 1]!.getBoundingClientRect()
        resolve(performance.now())
      })
      observer.observe(document.body, { childList: true, subtree: true })
    })
    services.get(Symbol.for('PageRequests')).open({ day })
    const time = (await end) - start
    if (round >= 0) times.push(time)
    await pause(500)
    panels.closeSidePanel()
    while (shown().length > 0) await pause(50)
  }
  return times
}

goFirst()
const endDisplay = process.env.DISPLAY ? undefined : await display()
const service = await startWebService({ rides: { count: 2, minutes: 5 } })
mkdirSync(data)
writeFileSync(join(data, 'endpoint.txt'), service.url)
// The web site of this benchmark gets any free port. The application accepts that only if the site's address names the computer
// `localhost`.
writeFileSync(join(data, 'web-endpoint.txt'), service.url.replace('127.0.0.1', 'localhost'))
const application = spawnApplication(folder)
try {
  await inPage(profile, '?login', logIn)
  await inPage(profile, '?main', whenAtHome)
  // Waits until the first synchronisation has ended, as its writes to the database would disturb the measurement.
  await inPage(profile, '?main', `services.get(Symbol.for('AppDbContext')).workoutRecords.whole?.length > 0 && Date.now()`)
  const page = await openTools(profile, '?main')
  async function run<Args extends unknown[], T>(work: (...args: Args) => T, ...args: Args): Promise<Awaited<T>> {
    const expression = `(${work})(...${JSON.stringify(args)})`
    const { result, exceptionDetails } = await page.call('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }
  /** Each measurement is repeated, and the fastest round counts, as other programs on this computer can only make a round slower. */
  const least = (times: number[]) => Math.min(...times)

  const day = await run(planWeek, CARDS)
  const alone = least(await run(drawWeek, day, CARDS, ROUNDS))
  await run(fillYears, RIDES, PLANNED)
  const amid = least(await run(drawWeek, day, CARDS, ROUNDS))
  console.log(
    `A week of ${CARDS} cards takes ${alone.toFixed(0)} ms, and ${amid.toFixed(0)} ms amid ${RIDES} rides and ${PLANNED} planned activities`,
  )
  console.log(`amid / alone = ${(amid / alone).toFixed(2)} (at most ${MOST})`)
  if (amid / alone > MOST) process.exitCode = 1
  page.close()
} finally {
  const ended = application.exitCode ?? once(application, 'exit')
  application.kill()
  await ended
  await service.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  await endDisplay?.()
}
