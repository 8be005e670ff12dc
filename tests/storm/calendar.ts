// What members change on their calendar. It goes to the web service at once, and may be refused.
import type { DateTime } from 'luxon'
import { ActivityType } from '../../src/enums/activity'
import { AnnotationType, RecurrenceEditScope, RecurType, WeekDays } from '../../src/enums/calendar'
import { RequestStatus } from '../../src/enums/services'
import { metricValuesOf } from '../../src/planning/activity-metrics'
import { createAnnotation } from '../../src/planning/annotations'
import { CalendarRecurrenceStore } from '../../src/planning/calendar-recurrence'
import { AppDbContext } from '../../src/planning/context'
import { CalendarSchedulingService } from '../../src/planning/scheduling/calendar-scheduling-service'
import { RecurrenceSchedulingService } from '../../src/planning/scheduling/recurrence-scheduling-service'
import { plannedRow, seriesRow } from '../../src/planning/test-planning'
import type { Action, Place } from './edits'
import { rowKey } from './history'

/** Names and titles are numbers, so that each state can be told from all others. */
const numberIn = (name: string) => (/^\d+$/.test(name) ? Number(name) : null)

const someDay = ({ now, random }: Place): DateTime => now.startOf('day').plus({ days: random.below(21) - 7 })
const plannedBy = ({ memberId, now }: Place) => ({ memberId, creatorId: memberId, created: now, updated: now })

const serviceOf = ({ window }: Place) => window.get(CalendarSchedulingService)
const wasTaken = (place: Place) => serviceOf(place).Status === RequestStatus.Success

/** What's on the calendar, in an order that is the same each time. */
async function someOf<T>(place: Place, rows: readonly T[], nameOf: (row: T) => string): Promise<T | undefined> {
  const sorted = rows.toSorted((one, other) => nameOf(one).localeCompare(nameOf(other)))
  return sorted.length ? place.random.of(sorted) : undefined
}
const plannedOne = async (place: Place) =>
  someOf(place, await place.window.get(AppDbContext).plannedActivities.toArrayAsync(), ({ name, date }) => `${name} ${+date}`)

const plan: Action = async (place, number) => {
  const id = `plan-${number}`
  const isStrength = place.random.chance(0.3)
  const type = isStrength ? ActivityType.StrengthTraining : ActivityType.Cycling
  const row = plannedRow(id, { ...plannedBy(place), name: `${number}`, date: someDay(place), type })
  const activity = place.window.get(AppDbContext).plannedActivities.newObject(row)
  await serviceOf(place).addOrUpdatePlannedActivity(activity, isStrength ? { metrics: metricValuesOf({ core: number }) } : {})
  if (!wasTaken(place)) return `fails to plan ${number}`
  return { number, base: null, row: rowKey('plannedActivity', place.memberId, id), isDeletion: false }
}

const changePlanned: Action = async (place, number) => {
  const activity = await plannedOne(place)
  if (!activity) return 'has nothing planned'
  const change = { number, base: numberIn(activity.name), row: rowKey('plannedActivity', place.memberId, activity.id), isDeletion: false }
  const options = { optimisticUpdate: place.random.chance(0.5) }
  await serviceOf(place).addOrUpdatePlannedActivity(activity.clone({ name: `${number}`, date: someDay(place) }), options)
  return wasTaken(place) ? change : `fails to change ${change.row} into ${number}`
}

const deletePlanned: Action = async (place, number) => {
  const activity = await plannedOne(place)
  if (!activity) return 'has nothing planned'
  const change = { number, base: numberIn(activity.name), row: rowKey('plannedActivity', place.memberId, activity.id), isDeletion: true }
  await serviceOf(place).deletePlannedActivity(activity.id)
  return wasTaken(place) ? change : `fails to delete ${change.row}`
}

const repeat: Action = async (place, number) => {
  const { calendarRecurrences, plannedActivities } = place.window.get(AppDbContext)
  const startDate = someDay(place)
  const rule = place.random.of([
    { recurType: RecurType.Daily, recurEvery: 2 },
    { recurType: RecurType.CustomWeekly, weekDays: WeekDays.Tuesday | WeekDays.Sunday },
  ])
  const row = seriesRow(`series-${number}`, { ...plannedBy(place), ...rule, startDate, occurrences: 6 })
  const first = plannedActivities.newObject(plannedRow(`first-${number}`, { ...plannedBy(place), name: `${number}`, date: startDate }))
  const series = first.clone({ calendarRecurrence: calendarRecurrences.newObject(row), recurrenceIndex: 0 })
  await serviceOf(place).addOrUpdatePlannedActivity(series, { scope: RecurrenceEditScope.New })
  return `repeats ${number}`
}

const changeDay: Action = async (place, number) => {
  const store = place.window.get(CalendarRecurrenceStore)
  await store.load()
  const day = await someOf(place, store.plannedActivities, ({ name, date }) => `${name} ${+date}`)
  if (!day) return 'has no series'
  const scheduling = serviceOf(place)
  const changed = day.clone({ name: `${number}` })
  const [what, change] = place.random.of<[string, () => Promise<unknown>]>([
    ['changes a day', () => scheduling.addOrUpdatePlannedActivity(changed, { scope: RecurrenceEditScope.ThisOnly })],
    ['changes all from a day on', () => scheduling.addOrUpdatePlannedActivity(changed, { scope: RecurrenceEditScope.ThisAndFuture })],
    ['ends all before a day', () => scheduling.addOrUpdatePlannedActivity(changed, { scope: RecurrenceEditScope.EndSeries })],
    ['rides a day', () => scheduling.updateActivityMatch(day, `ride-${number}`)],
    ['deletes a day', () => place.window.get(RecurrenceSchedulingService).deleteRecurringActivity(day, RecurrenceEditScope.ThisOnly)],
  ])
  await change()
  return `${what} of series ${day.name}, ${day.date.toISODate()}, with ${number}`
}

const annotate: Action = async (place, number) => {
  const { annotations } = place.window.get(AppDbContext)
  const before = await someOf(place, await annotations.toArrayAsync(), ({ title, date }) => `${title} ${+date}`)
  const choice = place.random.next()
  if (before && choice < 0.3) {
    const change = { number, base: numberIn(before.title), row: rowKey('annotation', place.memberId, before.id), isDeletion: true }
    await serviceOf(place).deleteAnnotation(before.id)
    return wasTaken(place) ? change : `fails to delete ${change.row}`
  }
  const typeId = place.random.of([AnnotationType.Note, AnnotationType.TimeOff])
  const more = { memberId: place.memberId, date: someDay(place), typeId, title: `${number}` }
  const annotation =
    before && choice < 0.6 ? { ...before.row, title: more.title, date: more.date } : { ...createAnnotation(more), id: `note-${number}` }
  const base = annotation.id === before?.id ? numberIn(before.title) : null
  const isSaved = await serviceOf(place).addOrUpdateAnnotation(annotation, place.random.chance(0.5))
  const row = rowKey('annotation', place.memberId, annotation.id)
  return isSaved ? { number, base, row, isDeletion: false } : `fails to write ${number} into ${row}`
}

const changeWeek: Action = async (place) => {
  const monday = someDay(place).startOf('week')
  const scheduling = serviceOf(place)
  const [what, change] = place.random.of<[string, () => Promise<void>]>([
    ['copies', () => scheduling.copyCalendarWeek(monday, monday.plus({ weeks: 2 }), 7)],
    ['puts off', () => scheduling.pushCalendarWeek(monday, 7)],
    ['clears', () => scheduling.clearCalendarWeek(monday, monday.plus({ days: 6 }))],
  ])
  await change()
  return `${what} the week of ${monday.toISODate()}`
}

export const calendarActions: readonly Action[] = [
  ...[plan, plan, changePlanned, changePlanned, deletePlanned, repeat, changeDay, changeDay, annotate, annotate, changeWeek],
]

/** What the service's row is called, if a change gave it its name. */
export const calendarNumbers = (collection: string, content: any): number | null =>
  collection === 'plannedActivity' ? numberIn(content.name) : collection === 'annotation' ? numberIn(content.title) : null
