// Plans a workout that repeats, and rides it on two of its days in the application's main window, the second time while offline. Prints the
// calendar.
import { setTimeout as wait } from 'node:timers/promises'
import { ActivityType, StressEstimateType } from '../src/enums/activity'
import { RecurrenceTemplateType, RecurType, WeekDays } from '../src/enums/calendar'
import type { WorkoutPlayer } from '../src/player/player-core'
import { companions } from '../standins/companions'
import { demoMember } from '../standins/web-service/seeds/members'
import type { SwitchChange } from '../standins/web-service/switches'
import { openReadyApplication } from './shared/ready-application'

/** The name of the repeating workout contains the current time, as the web service remembers those of earlier runs of this demo. */
const name = `Early Spin ${new Date().toISOString()}`
const workoutId = 2101
const service = `http://127.0.0.1:${companions['web-service']}`
const authorization = `Basic ${btoa(`${demoMember.username}:${demoMember.password}`)}`
const ask = async (method: string, path: string, body: object) => {
  const headers = { authorization, 'content-type': 'application/json', 'GlimmerFenn-JsonFormat': 'camel-case' }
  const answer = await fetch(`${service}/${path}`, { method, headers, body: JSON.stringify(body) })
  if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`)
}
const change = (switches: SwitchChange) => ask('PUT', 'standin/switches', switches)

/** Global objects of the main window's page: its services, which can be got by name, and the ride that is played there. */
declare const services: { get(name: symbol): any }
declare const ridden: WorkoutPlayer

interface Day {
  id: string
  date: string
  isComplete: boolean
  isInSeries: boolean
}

// All functions from here on run in the main window's page.

const sync = () => services.get(Symbol.for('ISyncService')).syncFull()

async function daysCalled(name: string): Promise<Day[]> {
  const [planned, series] = ['PlannedActivityService', 'CalendarRecurrenceStore'].map((store) => services.get(Symbol.for(store)))
  await Promise.all([planned.load(), series.load()])
  return [...planned.entityList, ...series.plannedActivities]
    .filter((day) => day.name === name)
    .map(({ id, date, isRecurring, isComplete }) => ({ id, date: date.toISODate(), isComplete, isInSeries: isRecurring }))
    .sort((one, other) => one.date.localeCompare(other.date))
}

async function begin(workoutId: number, plannedActivityIdToAssociate: string) {
  const basedOnFtp = services.get(Symbol.for('MemberService')).current.ftp
  const ride = await services.get(Symbol.for('RidePreparation')).newRide({ workoutId, basedOnFtp, plannedActivityIdToAssociate })
  const surroundings = { notices: { show() {} }, async refreshDayStatus() {} }
  const player = await services.get(Symbol.for('PlayerBuilder')).build(ride, surroundings)
  Object.assign(globalThis, { ridden: player })
  player.onControlMessage({ type: 'PLAY' })
}

function end() {
  ridden.onControlMessage({ type: 'SAVE' as any })
}

const { run, end: quit } = await openReadyApplication()

async function print(title: string) {
  console.log(`\n${title}`)
  for (const { date, isComplete, isInSeries } of await run(daysCalled, name)) {
    console.log(`  ${date}  ${isComplete ? 'complete' : 'open'}${isInSeries ? '' : ', on its own'}`)
  }
}
async function ride({ id }: Day) {
  await run(begin, workoutId, id)
  await wait(20_000)
  await run(end)
}
/** Waits until the calendar shows this day of the repeating workout as completed. Returns false if that doesn't happen within a minute. */
async function isComplete({ id }: Day) {
  const find = async () => (await run(daysCalled, name)).filter((day) => day.id === id)
  for (let tries = 0; tries < 60; tries++) {
    const found = await find()
    if (found.length === 1 && found[0]!.isComplete) return true
    await wait(1000)
  }
  return false
}

// Today in the member's time zone.
const startDate = await run(() => services.get(Symbol.for('MemberService')).todaysDate.toISO())
const template = { name, workoutId, duration: 3600, type: ActivityType.Cycling, stressEstimateType: StressEstimateType.Tss }
await ask('POST', 'v2/calendarrecurrences', {
  id: crypto.randomUUID(),
  startDate,
  endDate: null,
  occurrences: 4,
  excludedIndices: [],
  recurType: RecurType.Daily,
  recurEvery: 1,
  weekDays: WeekDays.None,
  created: startDate,
  creatorId: 1001,
  modifierId: null,
  templateType: RecurrenceTemplateType.PlannedActivity,
  dataTemplate: { ...template, stressEstimateValue: 40 },
})
await run(sync)
await print('A series that was planned on the phone')
// Leaves completed days out, as the web service may still have those of an earlier run of this demo.
const [first, second] = (await run(daysCalled, name)).filter(({ isComplete }) => !isComplete) as [Day, Day]
await ride(first)
const results = [await isComplete(first)]
await print('The first day was ridden')
await change({ offline: true })
await ride(second)
await wait(5000)
await print('The second was ridden without a connection')
await change({ offline: false })
results.push(await isComplete(second))
await print('The connection is back')
await quit()
process.exit(results.every(Boolean) ? 0 : 1)
