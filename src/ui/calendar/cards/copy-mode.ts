/*
 * Copies a planned activity or a ride to another day. `select` stores the activity and the kind of
 * copy, the calendar can ask `isValidARaceTarget` about possible days, and `copyTo` builds and
 * saves the copy, which ends the selection. Plans are cloned, while rides are first turned into
 * the row of a new planned activity. Both ways share `asNew`, so that a copy starts with its own
 * id and no trace of completion.
 */
import { DateTime } from 'luxon'
import { actionBound, makeObservable, observableRef } from 'mobx'
import { WorkoutRecord } from '../../../domain/rides/workout-record'
import { ActivityType, StressEstimateType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import { MemberRole } from '../../../enums/member'
import { OpenType, PlannedActivityStatus } from '../../../enums/planning'
import { RequestStatus } from '../../../enums/services'
import type { MemberService } from '../../../members/member-service'
import { metricValuesOf } from '../../../planning/activity-metrics'
import type { AppDbContext } from '../../../planning/context'
import type { PlannedActivity } from '../../../planning/planned-activity'
import type { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import type { PlanAdaptationsStore } from '../../planning/adaptations/store'

/** Whether the copy of a finished activity gets the values that were planned, or those of what was actually done. */
export type CopyType = 'planned' | 'actual'

export type Copied = PlannedActivity | WorkoutRecord

/** Minimum number of days between two races of priority A, which are the main goals of the member's training. */
const daysBetweenGoals = 56

/** Remembers which activity the member copies with "Copy Activity", until they have chosen a day for the copy. */
export class CopyActivityStore {
  /**
   * Null while nothing is being copied. Only the reference is observed, so observers react when
   * the selection is replaced, not when something in the object changes.
   */
  selected: { item: Copied; copyType: CopyType } | null = null

  constructor(
    private readonly db: Pick<AppDbContext, 'plannedActivities'>,
    private readonly scheduling: Pick<CalendarSchedulingService, 'addOrUpdatePlannedActivity' | 'displayErrorBanner'>,
    private readonly adaptations: Pick<PlanAdaptationsStore, 'adaptStatusCheck'>,
    private readonly members: Pick<MemberService, 'current'>,
  ) {
    // The bound actions keep their `this`, so they can be passed on as callbacks.
    makeObservable(this, { selected: observableRef, select: actionBound, clearSelectMode: actionBound })
  }

  select(item: Copied, copyType: CopyType) {
    this.selected = { item, copyType }
  }

  clearSelectMode() {
    this.selected = null
  }

  /** True if the copied activity is a race of priority A. Only these need weeks between them, as each is the goal of a season. */
  get needsTimeBetweenGoals(): boolean {
    // The empty object covers the case without a selection: `item` is then undefined and the
    // result false.
    const { item } = this.selected ?? {}
    return item !== undefined && !(item instanceof WorkoutRecord) && item.racePriority === RacePriority.A
  }

  /**
   * Days must lie more than 56 days from each goal on either side. For a goal on 1 March, 26 April
   * is exactly 56 days later and refused, while 27 April is accepted. With nothing selected, or an
   * activity that isn't a goal, any day is valid.
   */
  isValidARaceTarget(day: DateTime): boolean {
    if (!this.needsTimeBetweenGoals) return true
    const goals = this.db.plannedActivities.getAllFromCache('racePriority', RacePriority.A)
    // The copied race counts as well, because it stays where it is. The cast holds because
    // `needsTimeBetweenGoals` has already ruled out rides.
    return [this.selected!.item as PlannedActivity, ...goals].every(
      ({ date }) => Math.abs(date.diff(dateOf(day), 'days').days) > daysBetweenGoals,
    )
  }

  /** Saves the copied activity on the chosen day, and tells the member whether that worked. */
  async copyTo(day: DateTime): Promise<void> {
    if (!this.selected) return
    const { item, copyType } = this.selected
    // The selection is read before it's cleared, and cleared before the save is awaited. A second
    // call during the save finds nothing to copy, so one selection doesn't give two copies. It
    // isn't restored if the save fails.
    this.clearSelectMode()
    const isRide = item instanceof WorkoutRecord
    const copy = isRide
      ? this.db.plannedActivities.newObject(copyOfRide(item, dateOf(day), copyType))
      : copyOfPlan(item, dateOf(day), copyType)
    // Metrics are calculated only for a plan that has working sets. Rides and other plans pass
    // null.
    const metrics = isRide || !item.workingSets ? null : metricValuesOf(item.workingSets)
    const { status, error } = await this.scheduling.addOrUpdatePlannedActivity(copy, { metrics })
    // Returning here also keeps the adaptation check from running for a copy that wasn't saved.
    if (status === RequestStatus.Error) return this.scheduling.displayErrorBanner(String(error))
    if (!isRide && this.members.current?.hasRole(MemberRole.RpeModelRecommendation)) await this.adaptations.adaptStatusCheck(true)
  }
}

/**
 * Keeps the calendar date and drops time and zone. 8 March, 23:00 in Denver becomes 8 March in
 * UTC, whereas converting the instant would give 9 March.
 */
const dateOf = ({ year, month, day }: DateTime) => DateTime.utc(year, month, day)

/**
 * Clears what ties an activity to its completion, its ride or its group, so the copy counts as
 * still to be done.
 */
const notDone = {
  isManualComplete: false,
  workoutRecordId: null,
  plannedActivityGroupId: null,
  actualStressEstimateValue: null,
  actualStressEstimateType: null,
  actualDistance: null,
  actualDuration: null,
  actualNotes: null,
}

/**
 * A function rather than a constant, because each copy needs a new id and the current time.
 */
const asNew = (date: DateTime) => ({
  id: crypto.randomUUID() as string,
  date,
  created: DateTime.utc(),
  updated: DateTime.utc(),
  ...notDone,
})

export function copyOfPlan(item: PlannedActivity, date: DateTime, copyType: CopyType): PlannedActivity {
  const { actualDuration, actualStressEstimateType, actualStressEstimateValue, actualDistance, actualNotes } = item
  // Each actual value falls back to the planned one if it's missing: 75 minutes done replace 60
  // planned, but without a recorded duration the 60 stay. Notes have no fallback, so planned notes
  // aren't passed off as notes on what was done.
  const actual = {
    duration: actualDuration ?? item.duration,
    stressEstimateType: actualStressEstimateType ?? item.stressEstimateType,
    stressEstimateValue: actualStressEstimateValue ?? item.stressEstimateValue,
    distance: actualDistance ?? item.distance,
    notes: actualNotes,
  }
  const outOfSeries = { calendarRecurrence: null, recurrenceIndex: null }
  // Spreading `false` adds nothing, so a 'planned' copy keeps the plan's own values. The copy also
  // leaves the repeating series of its original.
  return item.clone({ ...(copyType === 'actual' && actual), ...asNew(date), ...outOfSeries })
}

/**
 * Returns a plain row, which `copyTo` passes to `newObject`. The spread at the end must stay last:
 * a matched plan brings its own `racePriority`, `openType` and `stressEstimateType`, which replace
 * the defaults above it.
 */
export function copyOfRide(ride: WorkoutRecord, date: DateTime, copyType: CopyType) {
  const { memberId } = ride
  return {
    ...asNew(date),
    memberId,
    creatorId: memberId,
    type: ActivityType.Cycling,
    originalWorkoutId: null,
    timeOfDay: null,
    openType: OpenType.None,
    customPlanId: null,
    discipline: null,
    groupWorkoutRoomId: null,
    originalDayOfWeek: null,
    isRecoveryWeek: false,
    recommendationReason: null,
    adaptationReason: null,
    status: PlannedActivityStatus.Revealed,
    racePriority: RacePriority.None,
    stressEstimateType: StressEstimateType.Tss,
    ...(copyType === 'planned' ? plannedOf(ride) : riddenOf(ride)),
  }
}

/**
 * Prefers the plan the ride was matched with, then the workout if it's an inside one, and
 * otherwise what was ridden.
 */
function plannedOf(ride: WorkoutRecord) {
  const { matchedActivity, workout } = ride
  if (matchedActivity) {
    const { duration, stressEstimateType, stressEstimateValue, name, racePriority, workoutId, distance, notes, openType } = matchedActivity
    return { duration, stressEstimateType, stressEstimateValue, name, racePriority, workoutId, distance, notes, openType }
  }
  // True without a workout as well as for an outside one. A 48-minute ride of a 60-minute outside
  // workout is therefore copied with 48 minutes.
  if (!workout?.isInside) return riddenOf(ride)
  const { id: workoutId, duration, tss: stressEstimateValue, name } = workout
  return { workoutId, duration, stressEstimateValue, name, distance: null, notes: '' }
}

/**
 * The workout's id is kept only if the ride has the workout itself, so the copy doesn't refer to
 * one that isn't there. A ride without TSS counts as 0.
 */
const riddenOf = ({ displayDuration: duration, tss, name, workout, workoutId, distance, notes }: WorkoutRecord) => ({
  duration,
  stressEstimateValue: tss ?? 0,
  name,
  workoutId: workout ? workoutId : null,
  distance,
  notes,
})
