import { randomUUID } from 'node:crypto'
import { ActivityType, StressEstimateType } from '../../src/members/enums/activity'
import { type AnnotationType, RacePriority } from '../../src/members/enums/calendar'
import { OpenType, PlannedActivityStatus } from '../../src/members/enums/planning'
import type { Row, Store } from './store'

/**
 * Midnight UTC stands for a day of the calendar, in every time zone. Some requests name the day by the midnight of the
 * member's own zone; the nearest midnight UTC is the day that they mean.
 */
export const dayOf = (time: string) => new Date(Math.round(Date.parse(time) / 86_400_000) * 86_400_000).toISOString()
export const addDays = (day: string, days: number) => new Date(Date.parse(day) + days * 86_400_000).toISOString()
export const mondayOf = (day: string) => addDays(day, -((new Date(day).getUTCDay() + 6) % 7))

/** A member's calendar, as the resources change it. */
export class Calendar {
  constructor(
    private readonly store: Store,
    readonly member: number,
    private readonly now: () => number,
  ) {}

  /** Plans a ride of a workout. `details` are fields of the planned activity. */
  planWorkout(workoutId: number, date: string, details: object = {}): Row {
    const workout = this.store.one('workout', this.member, workoutId)!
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
      name: workout.name,
      notes: '',
      workoutId,
      originalWorkoutId: workoutId,
      duration: workout.duration,
      distance: null,
      stressEstimateType: StressEstimateType.Tss,
      stressEstimateValue: workout.tss,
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
      originalDayOfWeek: (new Date(date).getUTCDay() + 6) % 7,
      isRecoveryWeek: false,
      recommendationReason: null,
      adaptationReason: null,
      ...details,
    })
  }

  annotate(typeId: AnnotationType, date: string, days: number, details: object): Row {
    const annotation = { id: randomUUID(), memberId: this.member, created: new Date(this.now()).toISOString(), typeId, date }
    const texts = { title: '', text: '', data: null, timeOfDay: null, colorId: 1, plannedActivityGroupId: null }
    return this.store.write('annotation', this.member, { ...annotation, ...texts, duration: `P${days}D`, ...details })
  }

  /** Planned activities from one day to another, both included. */
  planned(start = '0000', end = '9999'): Row[] {
    return this.store.all('plannedActivity', this.member, { start, end })
  }

  /** Removes a group, such as a plan, and answers the ids of the notes that went with it. */
  removeGroup(groupId: string, keep: (annotation: Row) => boolean = () => false): Row['id'][] {
    const inGroup = (row: Row) => row.plannedActivityGroupId === groupId
    for (const { id } of this.planned().filter(inGroup)) this.store.remove('plannedActivity', this.member, id)
    const annotations = this.store.all('annotation', this.member).filter(inGroup)
    for (const annotation of annotations.filter(keep))
      this.store.write('annotation', this.member, { ...annotation, plannedActivityGroupId: null })
    const removed = annotations.filter((annotation) => !keep(annotation))
    for (const { id } of removed) this.store.remove('annotation', this.member, id)
    return removed.map(({ id }) => id)
  }
}

/** What clients store after a change of the calendar. */
export const changeSet = (activities: Row[], annotations: Row[] = [], deletedAnnotations: Row['id'][] = []) => ({
  activities,
  annotations: { addedOrModified: annotations, deleted: deletedAnnotations },
  recurrences: [],
  customPlanId: null as Row['id'] | null,
})
