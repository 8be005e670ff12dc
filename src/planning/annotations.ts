import { DateTime, Duration } from 'luxon'
import { modelOf } from '../db/model'
import { type AnnotationRow, annotation, type StageEvent } from '../db/tables/annotations'
import type { StressEstimateType } from '../enums/activity'
import {
  AnnotationColorId,
  AnnotationType,
  CustomPlanDiscipline,
  planAnnotations,
  planStartAnnotations,
  type RacePriority,
  timeOffAnnotations,
} from '../enums/calendar'
import { PlanKind } from '../enums/planning'
import type { AppDbContext } from './context'
import { shownDay } from './shown-day'

/** A stage race or a triathlon, as its annotation describes it. */
export interface StageEventData {
  name: string
  notes: string | null
  startDate: DateTime
  endDate: DateTime
  racePriority: RacePriority
  stressEstimateType: StressEstimateType
  stressEstimateValue: number
  duration: Duration | null
  isTri: boolean
  /** Discipline of a triathlon; -1 for other stage races. */
  discipline: CustomPlanDiscipline
  /** Discipline of a stage race; null for a triathlon. */
  targetDiscipline: CustomPlanDiscipline | null
}

/**
 * An annotation of the calendar: a note, time off, or what a plan or a stage race puts there. Annotations of a plan have the same
 * `plannedActivityGroupId` as its planned activities.
 */
export class PlannedActivityGroup extends modelOf(annotation) {
  /** Copies the annotation with `changes`. The copy isn't saved. */
  clone(changes: Partial<AnnotationRow> = {}): PlannedActivityGroup {
    return new PlannedActivityGroup({ ...this.edited, ...changes }, this.dbSet)
  }

  // Dates

  get endDate(): DateTime {
    return lastDayOf(this)
  }

  /** Midnight of the first day in the member's time zone. */
  get renderDate(): DateTime {
    return shownDay(this.date, this.context)
  }

  get renderEndDate(): DateTime {
    return shownDay(this.endDate, this.context)
  }

  // Kind of the annotation, and the data that goes with it

  get planId(): number | null {
    return this.isPlanStart ? (this.data as number | null) : null
  }

  get customPlanId(): string | null {
    return (this.isCustomPlanStart && (this.data as { id?: string } | null)?.id) || null
  }

  get customPlanBlockData(): { id: string; start: DateTime } | null {
    const { id, start } = (this.isCustomPlanBlock && (this.data as { id?: string; start?: DateTime } | null)) || {}
    return id && start ? { id, start } : null
  }

  get stageEventData(): StageEventData | null {
    return this.isStageRace && this.data ? stageEventOf(this.data as StageEvent) : null
  }

  get plannedActivityGroupType(): PlanKind | null {
    if (this.isPlanStart) return PlanKind.Plan
    if (this.isCustomPlanStart) return PlanKind.CustomPlan
    if (this.isTriathlon) return PlanKind.TriathlonEvent
    return this.isNormalStageRace ? PlanKind.StageEvent : null
  }

  get isPlanStartOrStageEvent(): boolean {
    return planStartAnnotations.includes(this.typeId)
  }

  get isNormalStageRace(): boolean {
    return this.stageEventData?.isTri === false
  }

  get isTriathlon(): boolean {
    return this.stageEventData?.isTri === true
  }

  /** Whether this is time off, sickness or injury, with or without a plan. */
  get isHiatus(): boolean {
    return timeOffAnnotations.includes(this.typeId)
  }

  get isCustomPlanHiatus(): boolean {
    return this.isHiatus && !!this.plannedActivityGroupId
  }

  /** Whether only plans and stage races have annotations of this kind. */
  get isCustomPlanType(): boolean {
    return planAnnotations.includes(this.typeId)
  }

  get isCustomPlan(): boolean {
    return this.isCustomPlanType && !!this.plannedActivityGroupId
  }

  get isCustomPlanStart(): boolean {
    return this.typeId === AnnotationType.CustomPlanStart
  }

  get isCustomPlanBlock(): boolean {
    return this.typeId === AnnotationType.CustomPlanBlock
  }

  get isCustomPlanWeek(): boolean {
    return this.typeId === AnnotationType.CustomPlanWeek
  }

  get isPlanStart(): boolean {
    return this.typeId === AnnotationType.PlanStart
  }

  get isPlanWeek(): boolean {
    return this.typeId === AnnotationType.PlanWeek
  }

  get isStageRace(): boolean {
    return this.typeId === AnnotationType.StageRace
  }

  get isNote(): boolean {
    return this.typeId === AnnotationType.Note
  }

  get isTimeOff(): boolean {
    return this.typeId === AnnotationType.TimeOff
  }

  get isIllness(): boolean {
    return this.typeId === AnnotationType.Sickness
  }

  get isInjury(): boolean {
    return this.typeId === AnnotationType.Injury
  }
}

export const annotationsOfGroup = (db: Pick<AppDbContext, 'annotations'>, groupId: string): Promise<PlannedActivityGroup[]> =>
  db.annotations.where((row) => row.plannedActivityGroupId.is(groupId)).toArrayAsync()

/** Makes a note for one day, unless `fields` say otherwise. */
export function createAnnotation(fields: Partial<AnnotationRow> & Pick<AnnotationRow, 'memberId' | 'date'>): AnnotationRow {
  const now = DateTime.utc()
  return {
    id: crypto.randomUUID(),
    created: now,
    updated: now,
    duration: Duration.fromObject({ days: 1 }),
    plannedActivityGroupId: null,
    typeId: AnnotationType.Note,
    colorId: AnnotationColorId.Note,
    text: '',
    title: '',
    timeOfDay: null,
    data: null,
    ...fields,
  }
}

/** Time off that a plan is built around. */
export interface Vacation extends Pick<AnnotationRow, 'id' | 'title' | 'typeId' | 'colorId'> {
  startDate: DateTime
  /** Last day of the time off, inclusive. May be null when it's a single day. */
  endDate: DateTime | null
  description: string
  adaptAroundVacation: boolean
  /** Whether the time off is on the calendar already. */
  isExisting: boolean
}

export const annotationToVacation = (annotation: AnnotationRow): Vacation => ({
  id: annotation.id,
  title: annotation.title,
  typeId: annotation.typeId,
  colorId: annotation.colorId,
  startDate: annotation.date,
  endDate: lastDayOf(annotation),
  description: annotation.text ?? '',
  adaptAroundVacation: true,
  isExisting: true,
})

/** Last day, inclusive. Days are rounded: some clients store durations over a change of summer time an hour too long or too short. */
const lastDayOf = ({ date, duration }: Pick<AnnotationRow, 'date' | 'duration'>) =>
  date.plus({ days: Math.max(1, Math.round(duration.as('days'))) - 1 })

const stageEventOf = (event: StageEvent): StageEventData => ({
  name: event.Name,
  notes: event.Notes,
  startDate: event.StartDate,
  endDate: event.EndDate,
  duration: event.Duration ? Duration.fromObject({ seconds: event.Duration }) : null,
  racePriority: event.RacePriority,
  stressEstimateType: event.StressEstimateType,
  stressEstimateValue: event.StressEstimateValue,
  isTri: event.IsTri,
  discipline: event.IsTri ? event.TargetDiscipline! : CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE_ALT,
  targetDiscipline: event.IsTri ? null : event.TargetDiscipline,
})
