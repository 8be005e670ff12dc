import { randomUUID } from 'node:crypto'
import { RacePriority, timeOffAnnotations } from '../../src/enums/calendar'
import { addDays, Calendar, changeSet, dayOf } from './calendar'
import { saveMetrics } from './metrics'
import { type Call, field, Refusal, type Resources } from './resource'
import type { Row, Store } from './store'

/** The member's calendar: planned activities, how they repeat, notes and whole weeks. */
export function planningResources(store: Store, now: () => number): Resources {
  const calendarOf = ({ member }: Pick<Call, 'member'>) => new Calendar(store, member, now)
  const existing = (collection: string, member: number, id: string | undefined) => {
    const found = id && store.one(collection, member, id)
    if (!found) throw new Refusal(404, `There is no ${collection} "${id}"`)
    return found
  }
  const move = (member: number, activities: Row[], days: number) =>
    activities.map((activity) => store.write('plannedActivity', member, { ...activity, date: addDays(activity.date, days) }))

  return {
    'PUT v4/annotations': ({ member, body }) => ({
      annotation: store.write('annotation', member, { ...body, id: field(body, 'id'), memberId: member }),
      activities: [],
      customPlanId: null,
    }),
    'DELETE v4/annotations': ({ member, query: { ids, groupId, typeId } }) => {
      const isMeant = groupId
        ? (row: Row) => row.plannedActivityGroupId === groupId && row.typeId === Number(typeId)
        : (row: Row) => ids?.split(',').includes(String(row.id))
      for (const { id } of store.all('annotation', member).filter(isMeant)) store.remove('annotation', member, id)
    },

    'PUT v3/plannedactivities': ({ member, body }) => {
      const activity = calendarOf({ member }).save(body)
      return {
        ...changeSet([activity]),
        plannedActivityMetrics: saveMetrics(
          store,
          'plannedActivityMetric',
          member,
          { plannedActivityId: String(activity.id) },
          body.metrics,
        ),
        updatedWorkoutRecord: null,
        canAddToCustomPlan: false,
        wouldExtendPlan: false,
      }
    },
    'DELETE v3/plannedactivities': ({ member, query }) => {
      store.remove('plannedActivity', member, existing('plannedActivity', member, query.id).id)
      return changeSet([])
    },
    'POST v3/plannedactivities/{id}/toggle/{openType}': ({ member, path, body: isPreview }) => {
      const activity = { ...existing('plannedActivity', member, path.id), openType: Number(path.openType) }
      return { activity: isPreview === true ? activity : store.write('plannedActivity', member, activity) }
    },
    'PUT v3/plannedactivities/update-group-workout': ({ member, body }) => {
      const activity = calendarOf({ member })
        .planned()
        .find((row) => row.groupWorkoutRoomId === body.groupWorkoutRoomId)
      const [date, time] = String(field(body, 'scheduledStartUtc')).split('T')
      if (!activity) throw new Refusal(404, `No planned activity has the room "${body.groupWorkoutRoomId}"`)
      return {
        activity: store.write('plannedActivity', member, { ...activity, date: `${date}T00:00:00.000Z`, timeOfDay: time!.slice(0, 8) }),
      }
    },
    'PUT v3/plannedactivities/update-next-workout-status': () => ({ activities: [] }),

    // The whole series comes; it takes the place of the one with its id.
    'POST v2/calendarrecurrences': ({ member, body }) =>
      store.write('calendarRecurrence', member, { ...body, id: field(body, 'id'), memberId: member }),
    'PUT v2/calendarrecurrences/thisandfuture': ({ member, query, body }) => {
      const old = existing('calendarRecurrence', member, field(body, 'id'))
      const split = dayOf(query.originalDate ?? body.dataTemplate.date)
      const startDate = dayOf(body.dataTemplate.date ?? split)
      const newRecurrence = store.write('calendarRecurrence', member, {
        ...body,
        id: randomUUID(),
        startDate,
        excludedIndices: [],
        memberId: member,
      })
      if (split > old.startDate) {
        return { updatedRecurrence: store.write('calendarRecurrence', member, { ...old, endDate: addDays(split, -1) }), newRecurrence }
      }
      store.remove('calendarRecurrence', member, old.id)
      return { newRecurrence }
    },

    // Races have their date; everything else gives way.
    'PUT v1/calendarscheduling/pull': (call) => {
      const { days } = call.body
      const startDate = dayOf(call.body.startDate)
      const calendar = calendarOf(call)
      const gap = calendar.planned(addDays(startDate, -days), addDays(startDate, -1)).filter(isMovable)
      for (const { id } of gap) store.remove('plannedActivity', call.member, id)
      return changeSet(move(call.member, calendar.planned(startDate).filter(isMovable), -days))
    },
    'PUT v1/calendarscheduling/push': (call) =>
      changeSet(move(call.member, calendarOf(call).planned(dayOf(call.body.startDate)).filter(isMovable), call.body.days)),
    'PUT v1/calendarscheduling/move': (call) => {
      const { days } = call.body
      const [oldDate, newDate] = [dayOf(call.body.oldDate), dayOf(call.body.newDate)]
      return changeSet(move(call.member, calendarOf(call).planned(oldDate, addDays(oldDate, days - 1)), daysBetween(oldDate, newDate)))
    },
    'PUT v1/calendarscheduling/copy': (call) => {
      const { days } = call.body
      const [oldDate, newDate] = [dayOf(call.body.oldDate), dayOf(call.body.newDate)]
      const week = calendarOf(call).planned(oldDate, addDays(oldDate, days - 1))
      const copies = week.map((activity) => ({ ...activity, id: randomUUID(), workoutRecordId: null, isManualComplete: false }))
      return changeSet(move(call.member, copies, daysBetween(oldDate, newDate)))
    },
    'PUT v1/calendarscheduling/clear': (call) => {
      for (const { id } of calendarOf(call).planned(dayOf(call.query.startDate!), dayOf(call.query.endDate!)))
        store.remove('plannedActivity', call.member, id)
      return changeSet([])
    },

    'POST v2/plannedactivitygroups': (call) => {
      const plan = existing('plan', call.member, String(field(call.body, 'planId')))
      const { activities, annotations } = calendarOf(call).addPlan(plan, dayOf(field(call.body, 'startingWeek')), call.body.trainingDays)
      return changeSet(activities, annotations)
    },
    'DELETE v2/plannedactivitygroups': (call) => {
      calendarOf(call).removeGroup(call.query.groupId ?? '', ({ typeId }) => timeOffAnnotations.includes(typeId))
      return { customPlanId: null }
    },

    'PUT v1/externalprovider/{workout}': () => undefined,
    'GET v1/timezones': () => Intl.supportedValuesOf('timeZone').map((zone) => timeZone(zone, now())),
  }
}

const isMovable = ({ racePriority, workoutRecordId }: Row) => racePriority === RacePriority.None && !workoutRecordId
const daysBetween = (start: string, end: string) => Math.round((Date.parse(end) - Date.parse(start)) / 86_400_000)

function timeZone(tzdbIdentifier: string, now: number) {
  const parts = new Intl.DateTimeFormat('en', { timeZone: tzdbIdentifier, timeZoneName: 'longOffset' }).formatToParts(now)
  const offset = parts.find(({ type }) => type === 'timeZoneName')!.value.slice('GMT'.length) || '+00:00'
  const name = tzdbIdentifier.replaceAll('_', ' ')
  return {
    tzdbIdentifier,
    windowsId: tzdbIdentifier,
    displayName: `(UTC${offset}) ${name}`,
    baseUtcOffset: `${offset.replace('+', '')}:00`,
  }
}
