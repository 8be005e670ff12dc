// Plans, repeats, moves, copies and deletes training on the calendar, as the main window does, and prints what members would see.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { DateTime } from 'luxon'
import { autorun, when } from 'mobx'
import { PlanBuilderEndpoint } from '../src/api/endpoints/planning/plan-builder'
import { HttpClient } from '../src/api/http/client'
import { OnlineService } from '../src/api/online'
import { RacePriority, RecurrenceEditScope, RecurrenceTemplateType, RecurType, WeekDays } from '../src/enums/calendar'
import { DayColor } from '../src/enums/coaching'
import { MemberService } from '../src/members/member-service'
import { PlanAdaptationService } from '../src/planning/coaching/adaptations'
import { PlanService } from '../src/planning/coaching/current-plans'
import { DayStatusService } from '../src/planning/coaching/day-status'
import { AppDbContext } from '../src/planning/context'
import { CalendarSchedulingService } from '../src/planning/scheduling/calendar-scheduling-service'
import { storeChanges } from '../src/planning/scheduling/calendar-writer'
import { RecurrenceSchedulingService } from '../src/planning/scheduling/recurrence-scheduling-service'
import type { SwitchChange } from '../standins/web-service/switches'
import { openCalendar } from './shared/calendar'
import { compareZones } from './shared/zones'

const [, program, role, url = ''] = process.argv as [string, string, string?, string?]
const print = console.log

// Silences the log of the application's services, so that only this demo's results are printed.
if (role) console.log = console.debug = () => {}
if (role === 'change') await change()
else if (role === 'look') await look()
else await compareZones(program, 'change')

async function change() {
  const { sync, services, said, activities, lines } = await openCalendar(url)
  const scheduling = services.get(CalendarSchedulingService)
  const series = services.get(RecurrenceSchedulingService)
  const members = services.get(MemberService)
  const db = services.get(AppDbContext)
  const online = services.get(OnlineService)
  const today = members.todaysDate!
  const monday = today.startOf('week')
  const workout = (await db.workouts.get(2103))!

  const step = async (title: string, work: () => Promise<unknown>) => {
    print(`\n${title}`)
    const before = lines()
    await work()
    await sync.settled()
    for (const notice of said.splice(0)) print(`  [${notice}]`)
    const after = lines()
    const changes = [...without(before, after).map((line) => `  - ${line}`), ...without(after, before).map((line) => `  + ${line}`)]
    print(changes.join('\n') || '  Nothing changes')
  }
  const compareWithOther = async () => {
    const { stdout } = await promisify(execFile)(process.execPath, [program, 'look', url])
    const isSame = stdout === lines().join('\n')
    print(isSame ? '\nAnother computer shows the same after its sync' : `\nAnother computer shows something else:\n${stdout}`)
    if (!isSame) process.exitCode = 1
  }
  /** The remaining days of the repeating workout that begins today. */
  const repeated = () => activities().filter(({ name, isRecurring }) => isRecurring && name === workout.name)

  print('Four weeks from Monday')
  for (const line of lines(4)) print(`  ${line}`)
  await step('A workout for today', () => scheduling.createPlannedActivityFromWorkout(workout.id, null))
  await step('It repeats on Tuesdays and Thursdays for six weeks', () => {
    const single = activities().find(({ name, date }) => name === workout.name && +date === +today)!
    const { memberId, creatorId, created, updated } = single
    const calendarRecurrence = db.calendarRecurrences.newObject({
      id: crypto.randomUUID(),
      memberId,
      creatorId,
      modifierId: null,
      created,
      updated,
      templateType: RecurrenceTemplateType.PlannedActivity,
      dataTemplate: {},
      excludedIndices: [],
      occurrences: null,
      recurType: RecurType.CustomWeekly,
      recurEvery: 1,
      weekDays: WeekDays.Tuesday | WeekDays.Thursday,
      startDate: today,
      endDate: today.plus({ weeks: 6 }),
    })
    return scheduling.addOrUpdatePlannedActivity(single.clone({ calendarRecurrence }), { scope: RecurrenceEditScope.New })
  })
  await step('One of them is moved to the next day', () => {
    const day = repeated()[2]!
    return scheduling.addOrUpdatePlannedActivity(day.clone({ date: day.date.plus({ days: 1 }) }), { scope: RecurrenceEditScope.ThisOnly })
  })
  await step('The series ends after three weeks', () => {
    const later = repeated().find(({ date }) => date > today.plus({ weeks: 3 }))!
    return series.deleteRecurringActivity(later, RecurrenceEditScope.ThisAndFuture)
  })
  await step('This week is copied, over the change to summer time', () => scheduling.copyCalendarWeek(monday, monday.plus({ weeks: 5 }), 7))
  await compareWithOther()

  const race = activities().find(({ racePriority }) => racePriority === RacePriority.A)!
  /** Saves a training plan with the same request to the web service that the application's plan builder sends. */
  const savePlan = (name: string, startDate: DateTime, end: DateTime) => {
    const rest = { aEvents: [], defaultVolume: 1, volumeChanges: [], planChanges: [], defaultTrainingDays: null, trainingDayChanges: [] }
    const races = { activities: [], stageEvents: [], existingEvents: [], existingStageEvents: [] }
    return services.get(PlanBuilderEndpoint).savePlan({ input: { name, startDate, noGoalEvents: { end }, ...rest }, ...races })
  }
  await savePlan('Hill Season', monday.plus({ weeks: 8 }), monday.plus({ weeks: 10 }))
  await step('A plan that was built on the phone comes with the next sync', sync.run)
  await step('A race after its end', () =>
    scheduling.addOrUpdatePlannedActivity(race.clone({ id: crypto.randomUUID(), name: 'Second Race', date: monday.plus({ weeks: 12 }) })),
  )

  await set({ offline: true })
  await online.confirmServerIsAvailable('demo')
  await step('A workout for today, while the service is stopped', () => scheduling.createPlannedActivityFromWorkout(workout.id, null))
  await set({ offline: false, fail: { status: 500, path: 'v4/annotations' } })
  await online.confirmServerIsAvailable('demo')
  sync.isPaused = true
  await step('A plan, whose notes fail to come', () => scheduling.addPlanToCalendar(101, monday.plus({ weeks: 8 }), null, false, null))
  await set({ fail: null })
  sync.isPaused = false
  await step('The next sync', sync.run)

  const plans = services.get(PlanService)
  const days = services.get(DayStatusService)
  const adaptations = services.get(PlanAdaptationService)
  await set({ scene: 'red-day' })
  await plans.refresh()
  await step(`A custom plan takes the place of "${plans.currentPlan!.name}"`, async () => {
    await scheduling.deletePlanFromCalendar(plans.currentPlan!.plannedActivityGroupId)
    await storeChanges(db, await savePlan('Spring Legs', monday, monday.plus({ days: 13 })))
    await Promise.all([plans.refresh(), days.refresh()])
  })
  const { name, start, end } = plans.currentPlan!
  print(`\n${name}, ${start.toFormat('dd MMM')} to ${end.toFormat('dd MMM')}`)
  for (let day = monday; day < monday.plus({ weeks: 1 }); day = day.plus({ days: 1 })) {
    const color = DayColor[days.getDayStatus(day)!.color]
    print(`  ${day.toFormat('EEE dd MMM')} ${color}${+day === +today ? ', which is today' : ''}`)
  }

  await set({ scene: 'adapt-plan' })
  const { activities: proposed, customPlanId } = (await adaptations.adaptStatus())!
  print(`\nProposed: ${proposed.map((activity) => `${activity.name} on ${activity.date.toFormat('EEE dd MMM')}`).join(', ')}`)
  await step('The plan is adapted', () => adaptations.adaptCustomPlan(customPlanId, []))
  await set({ scene: null })

  print('\nOver midnight')
  const stop = autorun(() => {
    const names = activities().flatMap(({ date, name }) => (+date === +members.todaysDate! ? name : []))
    print(`  ${members.todaysDate!.toFormat('EEE dd MMM')}: ${names.sort().join(', ')}`)
  })
  await set({ clock: 3600 })
  await services.get(HttpClient).get('v1/ping')
  await when(() => +members.todaysDate! > +today)
  stop()

  await step('Everything is deleted', async () => {
    const { annotations, calendarRecurrences, plannedActivities } = db
    const groups = new Set(plannedActivities.whole!.flatMap(({ plannedActivityGroupId }) => plannedActivityGroupId ?? []))
    await scheduling.clearCalendarWeek(monday, monday.plus({ weeks: 14 }))
    for (const group of groups) await scheduling.deletePlanFromCalendar(group)
    for (const { plannedActivities: days } of [...calendarRecurrences.whole!]) {
      if (days[0]) await series.deleteRecurringActivity(days[0], RecurrenceEditScope.ThisAndFuture)
    }
    for (const { id } of [...annotations.whole!]) await scheduling.deleteAnnotation(id)
  })
  await compareWithOther()
  process.exit()
}

/** Prints the calendar as another computer of the same member shows it. */
async function look() {
  const { lines } = await openCalendar(url)
  process.stdout.write(lines().join('\n'), () => process.exit())
}

/**
 * Returns those `lines` that aren't in `others`. Each line of `others` removes only one equal line, so that an activity that is on a day
 * twice is noticed.
 */
function without(lines: readonly string[], others: readonly string[]): string[] {
  const left = [...others]
  return lines.filter((line) => {
    const at = left.indexOf(line)
    if (at >= 0) left.splice(at, 1)
    return at < 0
  })
}

async function set(change: SwitchChange) {
  const headers = { 'content-type': 'application/json' }
  await fetch(`${url}/standin/switches`, { method: 'PUT', headers, body: JSON.stringify(change) })
}
