import { randomUUID } from 'node:crypto'
import { DateTime } from 'luxon'
import { parseDuration } from '../../src/domain/helpers/dates'
import { WorkoutType } from '../../src/enums/activity'
import { AnnotationType, RacePriority, timeOffAnnotations } from '../../src/enums/calendar'
import { OpenType, RideType } from '../../src/enums/planning'
import { occurrencesOf, type SeriesDays } from '../../src/planning/occurrences'
import { addDays, Calendar, changeSet, inZoneOf, sentDay } from './calendar'
import { saveMetrics } from './metrics'
import { type Call, field, pascalCase, Refusal, type Resources } from './resource'
import type { Row, Store } from './store'

/** Answers requests about the member's calendar: planned activities, repeating ones, notes, and changes of whole weeks. */
export function planningResources(store: Store, now: () => number): Resources {
  const calendarOf = ({ member }: Pick<Call, 'member'>) => new Calendar(store, member, now)
  const existing = (collection: string, member: number, id: string | undefined) => {
    const found = id && store.one(collection, member, id)
    if (!found) throw new Refusal(404, `There is no ${collection} "${id}"`)
    return found
  }
  /**
   * Finds the latest custom training plan that includes this day, or ended at most `weeksAfter` weeks before. Applications offer to adapt
   * it.
   */
  const planAround = (member: number, day: string, weeksAfter = 0): Row | undefined =>
    store
      .all('customPlan', member)
      .filter(({ adHocPlanId, start, end }) => adHocPlanId === null && day >= start && day <= addDays(end, weeksAfter * 7))
      .sort((a, b) => b.start.localeCompare(a.start))[0]
  /** Id of the custom training plan to which these deleted activities belonged. */
  const planOf = (member: number, activities: Row[]): Row['id'] | null => {
    const ids = activities.map(({ customPlanId }) => customPlanId)
    return store.all('customPlan', member).find(({ adHocPlanId, id }) => adHocPlanId === null && ids.includes(id))?.id ?? null
  }
  const move = (member: number, activities: Row[], days: number) =>
    activities.map((activity) => store.write('plannedActivity', member, { ...activity, date: addDays(activity.date, days) }))

  return {
    'PUT v4/annotations': ({ member, body }) => ({
      annotation: store.write('annotation', member, {
        ...body,
        id: field(body, 'id'),
        memberId: member,
        // A race over several days is stored with capitalised field names, as applications send it.
        ...(body.typeId === AnnotationType.StageRace && { data: pascalCase(body.data) }),
      }),
      activities: [],
      customPlanId: (timeOffAnnotations.includes(body.typeId) && planAround(member, sentDay(body.date))?.id) || null,
    }),
    'DELETE v4/annotations': ({ member, query: { ids, groupId, typeId } }) => {
      const isMeant = groupId
        ? (row: Row) => row.plannedActivityGroupId === groupId && row.typeId === Number(typeId)
        : (row: Row) => ids?.split(',').includes(String(row.id))
      for (const { id } of store.all('annotation', member).filter(isMeant)) store.remove('annotation', member, id)
    },

    'PUT v3/plannedactivities': ({ member, body }) => {
      const known = store.one('plannedActivity', member, field(body, 'id'))
      const activity = calendarOf({ member }).save(body)
      const isOther = ['date', 'racePriority', 'discipline'].some((name) => activity[name] !== known?.[name])
      const plan = activity.racePriority && isOther ? planAround(member, activity.date, 4) : undefined
      return {
        ...changeSet([activity]),
        customPlanId: plan?.id ?? null,
        canAddToCustomPlan: plan !== undefined,
        wouldExtendPlan: plan !== undefined && activity.date > plan.end,
        plannedActivityMetrics: saveMetrics(
          store,
          'plannedActivityMetric',
          member,
          { plannedActivityId: String(activity.id) },
          body.metrics,
        ),
        updatedWorkoutRecord: null,
      }
    },
    'DELETE v3/plannedactivities': ({ member, query }) => {
      const activity = existing('plannedActivity', member, query.id)
      store.remove('plannedActivity', member, activity.id)
      return { ...changeSet([]), customPlanId: planOf(member, [activity]) }
    },
    'POST v3/plannedactivities/{id}/toggle/{rideType}': ({ member, path, body: isPreview }) => {
      const activity = withRideType(store, existing('plannedActivity', member, path.id), Number(path.rideType))
      return { activity: isPreview === true ? activity : store.write('plannedActivity', member, activity) }
    },
    'PUT v3/plannedactivities/update-group-workout': ({ member, body }) => {
      const activity = calendarOf({ member })
        .planned()
        .find((row) => row.groupWorkoutRoomId === body.groupWorkoutRoomId)
      if (!activity) throw new Refusal(404, `No planned activity has the room "${body.groupWorkoutRoomId}"`)
      const start = inZoneOf(store, member, field(body, 'scheduledStartUtc'))
      return { activity: store.write('plannedActivity', member, { ...activity, ...start }) }
    },
    'PUT v3/plannedactivities/update-next-workout-status': () => ({ activities: [] }),

    // Applications send a repeating activity as a whole. It replaces the stored one with the same id.
    'POST v2/calendarrecurrences': ({ member, body }) => store.write('calendarRecurrence', member, seriesFrom(body, member)),
    'PUT v2/calendarrecurrences/thisandfuture': ({ member, query, body }) => {
      const sent = seriesFrom(body, member)
      const old = existing('calendarRecurrence', member, sent.id)
      const split = sentDay(query.originalDate ?? body.dataTemplate.date)
      const before = indexOf(old, split)
      const newRecurrence = store.write('calendarRecurrence', member, {
        ...sent,
        id: randomUUID(),
        startDate: sentDay(body.dataTemplate.date ?? split),
        // Days that were removed from the repeating activity stay removed after the change. They are stored by their position, which is now
        // counted from the new first day.
        excludedIndices: old.excludedIndices.map((index: number) => index - before).filter((index: number) => index > 0),
      })
      if (split > old.startDate) {
        return { updatedRecurrence: store.write('calendarRecurrence', member, { ...old, endDate: addDays(split, -1) }), newRecurrence }
      }
      store.remove('calendarRecurrence', member, old.id)
      return { newRecurrence }
    },

    // When all training is moved to other days, races keep their date.
    'PUT v1/calendarscheduling/pull': (call) => {
      const { days } = call.body
      const startDate = sentDay(call.body.startDate)
      const calendar = calendarOf(call)
      const gap = calendar.planned(addDays(startDate, -days), addDays(startDate, -1)).filter(isMovable)
      for (const { id } of gap) store.remove('plannedActivity', call.member, id)
      return changeSet(move(call.member, calendar.planned(startDate).filter(isMovable), -days))
    },
    'PUT v1/calendarscheduling/push': (call) =>
      changeSet(move(call.member, calendarOf(call).planned(sentDay(call.body.startDate)).filter(isMovable), call.body.days)),
    'PUT v1/calendarscheduling/move': (call) => {
      const { days } = call.body
      const oldDate = sentDay(call.body.oldDate)
      const newDate = sentDay(call.body.newDate)
      return changeSet(move(call.member, calendarOf(call).planned(oldDate, addDays(oldDate, days - 1)), daysBetween(oldDate, newDate)))
    },
    'PUT v1/calendarscheduling/copy': (call) => {
      const { days } = call.body
      const oldDate = sentDay(call.body.oldDate)
      const newDate = sentDay(call.body.newDate)
      const week = calendarOf(call).planned(oldDate, addDays(oldDate, days - 1))
      const copies = week.map((activity) => ({ ...activity, id: randomUUID(), workoutRecordId: null, isManualComplete: false }))
      return changeSet(move(call.member, copies, daysBetween(oldDate, newDate)))
    },
    'PUT v1/calendarscheduling/clear': (call) => {
      const week = calendarOf(call).planned(sentDay(call.query.startDate), sentDay(call.query.endDate))
      const open = week.filter(({ workoutRecordId }) => !workoutRecordId)
      for (const { id } of open) store.remove('plannedActivity', call.member, id)
      return { ...changeSet([]), customPlanId: planOf(call.member, open) }
    },

    'POST v2/plannedactivitygroups': (call) => {
      const plan = existing('plan', call.member, String(field(call.body, 'planId')))
      const { activities, annotations } = calendarOf(call).addPlan(plan, sentDay(field(call.body, 'startingWeek')), call.body.trainingDays)
      return changeSet(activities, annotations)
    },
    'DELETE v2/plannedactivitygroups': (call) => {
      const { groupId = '' } = call.query
      const calendar = calendarOf(call)
      const activities = calendar.planned().filter(({ plannedActivityGroupId }) => plannedActivityGroupId === groupId)
      calendar.removeGroup(groupId, ({ typeId }) => timeOffAnnotations.includes(typeId))
      // Deleting a race over several days returns the training plan that it belonged to, which stays on the calendar. Deleting the
      // activities of a training plan also deletes the plan.
      return { customPlanId: planOf(call.member, activities) }
    },

    'PUT v1/externalprovider/{workout}': () => undefined,
    'GET v1/personalrecord/ftp-change': ({ member }) => ({ changeDate: store.one('member', member, member)!.ftpUpdated }),
    'POST v2/pedalpick/suggested-workouts': ({ member, body: { duration, numSuggestions } }) => {
      const apart = (workout: Row) => Math.abs(parseDuration(workout.duration).as('seconds') - duration)
      return store
        .all('workout', member)
        .filter(({ type, progressionId }) => progressionId && type !== WorkoutType.Outside)
        .sort((a, b) => apart(a) - apart(b) || a.progressionLevel - b.progressionLevel)
        .slice(0, numSuggestions)
        .map(({ id }) => id)
    },
    'POST v2/pedalpick/rest-day': () => ({}),
    'GET v1/timezones': () => Intl.supportedValuesOf('timeZone').map((zone) => timeZone(zone, now())),
  }
}

/** Reads a repeating activity as applications send it. */
const seriesFrom = (body: any, memberId: number) => ({
  ...body,
  id: field(body, 'id'),
  memberId,
  startDate: sentDay(field(body, 'startDate')),
  endDate: body.endDate && sentDay(body.endDate),
})

/** Position of a day among the days of a repeating activity. */
function indexOf(series: Row, day: string): number {
  const date = new Date(day)
  return occurrencesOf(seriesDays({ ...series, excludedIndices: [] }), date, date, date)[0]?.index ?? 0
}

/** Reads from a stored repeating activity what is needed to compute its days. */
export function seriesDays(series: Row): SeriesDays {
  const time = (text: string) => DateTime.fromISO(text, { zone: 'utc' })
  const days = { ...series, startDate: time(series.startDate), endDate: series.endDate && time(series.endDate) }
  return days as unknown as SeriesDays
}

/**
 * Changes a planned ride from its workout to a free ride or back. A free ride gets a general name. Changing back to the workout restores
 * its name, in the version for outside or inside.
 */
function withRideType(store: Store, activity: Row, rideType: RideType): Row {
  const open = openRides[rideType]
  if (open) return { ...activity, ...open }
  const workout = activity.workoutId && store.one('workout', activity.memberId, activity.workoutId)
  if (!workout) return { ...activity, openType: OpenType.None }
  const inside = store.all('workout', activity.memberId).find(({ outsideEquivalentId }) => outsideEquivalentId === workout.id)
  const id = rideType === RideType.GFOutdoor ? workout.outsideEquivalentId : inside?.id
  const { id: workoutId, name, duration, tss } = (id && store.one('workout', activity.memberId, id)) || workout
  return { ...activity, openType: OpenType.None, workoutId, name, duration, stressEstimateValue: tss }
}

const openRides: Partial<Record<RideType, Pick<Row, 'openType' | 'name'>>> = {
  [RideType.SoloRide]: { openType: OpenType.SoloRide, name: 'Solo Ride' },
  [RideType.GroupRide]: { openType: OpenType.GroupRide, name: 'Group Ride' },
  [RideType.ZwiftRace]: { openType: OpenType.ZwiftRace, name: 'Zwift Race' },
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
