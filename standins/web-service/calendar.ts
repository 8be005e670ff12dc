import { randomUUID } from 'node:crypto'
import { DateTime } from 'luxon'
import { ActivityType, StressEstimateType } from '../../src/enums/activity'
import { AnnotationType, CustomPlanDiscipline, RacePriority } from '../../src/enums/calendar'
import { OpenType, PlannedActivityStatus } from '../../src/enums/planning'
import { durationText, secondsOf } from './durations'
import { openRoom } from './groups'
import { field, Refusal } from './resource'
import type { Row, Store } from './store'

/**
 * Reads a day of the calendar from a request, which must be sent as midnight UTC in every time zone. Any other time is refused: it shows
 * that the application has computed in a local zone, and would mean another day for some members.
 */
export function sentDay(time: unknown): string {
  const date = /^(\d{4}-\d\d-\d\d)(T00:00:00(\.0+)?Z)?$/.exec(String(time))?.[1]
  if (!date) throw new Refusal(400, `"${time}" is no day. Days are sent as their midnight in UTC`)
  return `${date}T00:00:00.000Z`
}

/** Converts a time in UTC to day and time of day in the member's time zone. */
export function inZoneOf(store: Store, member: number, time: string) {
  const there = DateTime.fromISO(time, { zone: 'utc' }).setZone(store.one('member', member, member)!.tzdbIdentifier)
  return { date: `${there.toISODate()}T00:00:00.000Z`, timeOfDay: there.toFormat('HH:mm:ss') }
}

/** Today's date in the member's time zone. In America that day begins hours after the day in UTC. */
export const todayOf = (store: Store, member: number, now: number) => inZoneOf(store, member, new Date(now).toISOString()).date

export const addDays = (day: string, days: number) => new Date(Date.parse(day) + days * 86_400_000).toISOString()
export const mondayOf = (day: string) => addDays(day, -((new Date(day).getUTCDay() + 6) % 7))

/**
 * The weekdays on which a member trains. For each weekday from Monday on, it lists which of the training plan's days are done then. An
 * entry without an activity type is for rides.
 */
export type TrainingDays = { day: number; activityType?: ActivityType }[][] | null

/** Returns the weekday, from 0 for Monday, on which the member does the training that the plan has on its day `planDay`. */
export function chosenDay(planDay: number, trainingDays?: TrainingDays, sport = ActivityType.Cycling): number {
  const isMeant = ({ day, activityType = ActivityType.Cycling }: { day: number; activityType?: ActivityType }) =>
    day === planDay && activityType === sport
  const chosen = trainingDays?.findIndex((slots) => slots.some(isMeant)) ?? -1
  return chosen < 0 ? planDay : chosen
}

/** Reads and changes the calendar of a member. */
export class Calendar {
  constructor(
    private readonly store: Store,
    readonly member: number,
    private readonly now: () => number,
  ) {}

  /** Puts a ride with this workout on the calendar. `details` are further fields of the planned activity. */
  planWorkout(workoutId: number, date: string, details: object = {}): Row {
    const { name, duration, tss } = this.store.one('workout', this.member, workoutId)!
    const ridden = { name, duration, stressEstimateValue: tss, workoutId, originalWorkoutId: workoutId }
    return this.plan(date, { ...ridden, originalDayOfWeek: (new Date(date).getUTCDay() + 6) % 7, ...details })
  }

  /** Puts an activity on the calendar. `details` are its other fields. */
  plan(date: string, details: object): Row {
    return this.store.write('plannedActivity', this.member, {
      id: randomUUID(),
      created: new Date(this.now()).toISOString(),
      creatorId: this.member,
      memberId: this.member,
      date,
      timeOfDay: null,
      type: ActivityType.Cycling,
      openType: OpenType.None,
      status: PlannedActivityStatus.Revealed,
      name: '',
      notes: '',
      workoutId: null,
      originalWorkoutId: null,
      duration: '01:00:00',
      distance: null,
      stressEstimateType: StressEstimateType.Tss,
      stressEstimateValue: 0,
      racePriority: RacePriority.None,
      isManualComplete: false,
      actualDistance: null,
      actualDuration: null,
      actualNotes: null,
      actualStressEstimateType: null,
      actualStressEstimateValue: null,
      plannedActivityGroupId: null,
      workoutRecordId: null,
      groupWorkoutRoomId: null,
      customPlanId: null,
      discipline: null,
      originalDayOfWeek: null,
      isRecoveryWeek: false,
      recommendationReason: null,
      adaptationReason: null,
      ...details,
    })
  }

  /** Puts a ready-made training plan on the calendar, starting in the week of this day, and adds it to the list of the member's plans. */
  addPlan(
    plan: Row,
    day: string,
    trainingDays: TrainingDays = null,
    ids = { customPlanId: randomUUID() as Row['id'], plannedActivityGroupId: randomUUID() as string },
  ) {
    const monday = mondayOf(day)
    const { plannedActivityGroupId } = ids
    const activities: Row[] = plan.workouts.map((workout: { workoutId: number; week: number; dayOfWeek: number }) => {
      const days = (workout.week - 1) * 7 + chosenDay(workout.dayOfWeek, trainingDays)
      return this.planWorkout(workout.workoutId, addDays(monday, days), ids)
    })
    const start = this.annotate(AnnotationType.PlanStart, monday, 1, { title: plan.name, data: plan.id, plannedActivityGroupId })
    const weeks: Row[] = plan.weeks.map(({ name, tips }: { name: string; tips: string }, index: number) =>
      this.annotate(AnnotationType.PlanWeek, addDays(monday, index * 7), 7, { title: name, text: tips, plannedActivityGroupId }),
    )
    const end = addDays(monday, plan.weeks.length * 7 - 1)
    const facts = { name: plan.name, discipline: CustomPlanDiscipline.AdHocPlan, experienceLevel: 1, adHocPlanId: plan.id }
    // The answers that the application's plan builder would have sent for this training plan.
    const input = {
      ...facts,
      startDate: monday,
      noGoalEvents: { end },
      aEvents: [],
      bEvents: [],
      cEvents: [],
      useOpeners: false,
      vacations: [],
      defaultVolume: 1,
      volumeChanges: [],
      planChanges: [],
      useMastersPlan: false,
      ftpEvaluationMode: null,
      defaultTrainingDays: trainingDays,
      trainingDayChanges: [],
    }
    const record = { ...facts, volume: 1, start: monday, end, autoUpdateApplied: false, plannedActivityGroupId, input }
    this.store.write('customPlan', this.member, { ...record, id: ids.customPlanId })
    return { activities, annotations: [start, ...weeks] }
  }

  annotate(typeId: AnnotationType, date: string, days: number, details: object): Row {
    const annotation = { id: randomUUID(), memberId: this.member, created: new Date(this.now()).toISOString(), typeId, date }
    const texts = { title: '', text: '', data: null, timeOfDay: null, colorId: 1, plannedActivityGroupId: null }
    return this.store.write('annotation', this.member, { ...annotation, ...texts, duration: `P${days}D`, ...details })
  }

  /** Planned activities between two days, both inclusive. */
  planned(start = '0000', end = '9999'): Row[] {
    return this.store.all('plannedActivity', this.member, { start, end })
  }

  /** Stores a planned activity as an application has sent it. */
  save({ metrics, groupWorkoutSchedulingOption, ...sent }: any, details: object = {}): Row {
    return this.store.write('plannedActivity', this.member, {
      ...sent,
      id: field(sent, 'id'),
      memberId: this.member,
      date: sentDay(field(sent, 'date')),
      duration: durationText(secondsOf(field(sent, 'duration'))),
      actualDuration: sent.actualDuration && durationText(secondsOf(sent.actualDuration)),
      // Applications send this field only for group rides: it makes the service open a room for the group. Day and time of such a ride are
      // in UTC.
      ...(groupWorkoutSchedulingOption == null
        ? {}
        : {
            groupWorkoutRoomId: openRoom(this.store, this.member, sent.workoutId),
            ...inZoneOf(this.store, this.member, `${sent.date.slice(0, 10)}T${sent.timeOfDay}`),
          }),
      ...details,
    })
  }

  /**
   * Removes activities that belong together, such as those of a training plan. Returns the ids of the calendar notes that were removed with
   * them.
   */
  removeGroup(groupId: string, keep: (annotation: Row) => boolean = () => false): Row['id'][] {
    const ofGroup = (collection: string) => this.store.all(collection, this.member).filter((row) => row.plannedActivityGroupId === groupId)
    const annotations = ofGroup('annotation')
    for (const annotation of annotations.filter(keep))
      this.store.write('annotation', this.member, { ...annotation, plannedActivityGroupId: null })
    for (const collection of ['annotation', 'plannedActivity', 'customPlan', 'customPlanPhase']) {
      for (const { id } of ofGroup(collection)) this.store.remove(collection, this.member, id)
    }
    return annotations.filter((annotation) => !keep(annotation)).map(({ id }) => id)
  }
}

/** The answer to a change of the calendar: all rows that have changed, for the application to store. */
export const changeSet = (activities: Row[], annotations: Row[] = [], deletedAnnotations: Row['id'][] = []) => ({
  activities,
  annotations: { addedOrModified: annotations, deleted: deletedAnnotations },
  recurrences: [],
  customPlanId: null as Row['id'] | null,
})
