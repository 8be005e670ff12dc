import type { DateTime } from 'luxon'
import { computed, type IComputedValue } from 'mobx'
import { groupBy } from '../../core/group-by'
import { areSame } from '../../db/held-rows'
import type { Activity } from '../../domain/activities/activity'
import { dateInZoneFromUtc, utcDateOnly } from '../../domain/helpers/dates'
import type { WorkoutRecord } from '../../domain/rides/workout-record'
import { ActivityType } from '../../enums/activity'
import { MemberRole } from '../../enums/member'
import type { CalendarRecurrenceStore } from '../../planning/calendar-recurrence'
import type { AppDbContext } from '../../planning/context'
import { triathlonLegs } from '../../planning/disciplines'
import type { PlannedActivity } from '../../planning/planned-activity'

/** A ride, training in another sport, or a plan for either. */
export type CalendarItem = WorkoutRecord | Activity | PlannedActivity

/**
 * What the member's calendar has, by day. It answers at once, from what the window has loaded, and who follows an answer gets the
 * next one when it changes. A day is given as any time on it: only its date as shown counts.
 */
export class CalendarData {
  readonly #days = new Map<string, IComputedValue<readonly CalendarItem[]>>()
  readonly #ofSeries = computed(() => groupBy(this.series.plannedActivities, ({ date }) => date.toMillis()))

  constructor(
    private readonly db: Pick<AppDbContext, 'activities' | 'memberService' | 'plannedActivities' | 'timezoneId' | 'workoutRecords'>,
    private readonly series: Pick<CalendarRecurrenceStore, 'plannedActivities'>,
  ) {}

  /** All of a day: first what was done, as it came, then what is planned. What was done stands in place of its plan. */
  itemsOn(day: DateTime): readonly CalendarItem[] {
    const date = utcDateOnly(day)
    const key = date.toISODate()!
    let items = this.#days.get(key)
    if (!items) this.#days.set(key, (items = computed(() => this.#itemsOn(date), { equals: areSame })))
    return items.get()
  }

  /** Done or not, with the days of series. */
  plannedOn(day: DateTime): readonly PlannedActivity[] {
    const date = utcDateOnly(day)
    const { plannedActivities } = this.db
    const ofSeries = this.#ofSeries.get().get(date.toMillis()) ?? []
    // One that was saved on its own leaves its series some requests later.
    return [...plannedActivities.getAllFromCache('date', date), ...ofSeries.filter(({ id }) => !plannedActivities.getFromCache(id))]
  }

  /** Whatever the member has by this id, also a day of a series. */
  find(id: string): CalendarItem | null {
    const { workoutRecords, activities, plannedActivities } = this.db
    const ride = workoutRecords.getFromCache(id)
    if (ride && isShown(ride)) return ride
    const activity = activities.getFromCache(id)
    if (activity && this.#isOtherSport(activity)) return activity
    return plannedActivities.getFromCache(id) ?? this.series.plannedActivities.find((day) => day.id === id) ?? null
  }

  #itemsOn(date: DateTime): readonly CalendarItem[] {
    const start = dateInZoneFromUtc(date, this.db.timezoneId!)
    const end = start.plus({ days: 1 })
    const rides = this.db.workoutRecords.getSpanFromCache('dateTime', start, end)
    const activities = this.db.activities.getSpanFromCache('dateTime', start, end)
    const done = [...rides.filter(isShown), ...activities.filter((activity) => this.#isOtherSport(activity))]
    const planned = this.plannedOn(date).filter(({ workoutRecordId }) => workoutRecordId === null || !this.#hasDone(workoutRecordId))
    return [...done.sort((one, other) => +one.dateTime - +other.dateTime), ...inOrder(planned)]
  }

  #hasDone(id: string): boolean {
    const ride = this.db.workoutRecords.getFromCache(id)
    const activity = this.db.activities.getFromCache(id)
    return (!!ride && isShown(ride)) || (!!activity && this.#isOtherSport(activity))
  }

  /** Each ride is an activity, too. Few members see more sports than those and runs: the others' rows stay, unseen. */
  #isOtherSport(activity: Activity): boolean {
    const seesAll = this.db.memberService.current?.hasRole?.(MemberRole.AppAllActivityTypes) ?? false
    return isShown(activity) && (activity.type === ActivityType.Running || (activity.type > ActivityType.Running && seesAll))
  }
}

/** Not while it's being recorded, nor once it's to be deleted everywhere. */
const isShown = ({ isDeleted, isStable }: { isDeleted: boolean; isStable: boolean }) => isStable && !isDeleted

/**
 * Sorts by time of day, and what has none by when it was planned: that stays the same when an activity is changed. The legs of a triathlon
 * stand together, as they are raced.
 */
function inOrder(planned: readonly PlannedActivity[]): PlannedActivity[] {
  const sorted = planned.toSorted(
    (one, other) => timeOf(one) - timeOf(other) || +one.created - +other.created || (one.id < other.id ? -1 : 1),
  )
  const races = groupBy(sorted, ({ id, isTriathlonStage, plannedActivityGroupId }) => (isTriathlonStage ? plannedActivityGroupId : id))
  return [...races.values()].flatMap((legs) =>
    legs.sort((one, other) => triathlonLegs.indexOf(one.type) - triathlonLegs.indexOf(other.type)),
  )
}

/** Whatever has no time comes last. */
const timeOf = ({ timeOfDay }: PlannedActivity) => timeOfDay?.toMillis() ?? Number.POSITIVE_INFINITY
