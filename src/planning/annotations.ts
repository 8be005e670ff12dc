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

/** Details of a stage race or a triathlon, which the calendar's entry for that event contains. */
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
  /** Kind of triathlon, such as a half distance; -1 if the event is a stage race. */
  discipline: CustomPlanDiscipline
  /** Cycling discipline of a stage race; null if the event is a triathlon. */
  targetDiscipline: CustomPlanDiscipline | null
}

/**
 * An entry on the calendar that is no activity: a note, time off, or what a plan or a stage race puts there. Entries of a plan have the
 * same `plannedActivityGroupId` as its planned activities.
 */
export class PlannedActivityGroup extends modelOf(annotation) {
  /** Returns a copy of the calendar's entry with `changes`. The copy isn't saved. */
  clone(changes: Partial<AnnotationRow> = {}): PlannedActivityGroup {
    return new PlannedActivityGroup({ ...this.edited, ...changes }, this.dbSet)
  }

  // Dates

  get endDate(): DateTime {
    return lastDayOf(this)
  }

  /** Midnight in the member's time zone, on the first day of this calendar entry. */
  get renderDate(): DateTime {
    return shownDay(this.date, this.context)
  }

  get renderEndDate(): DateTime {
    return shownDay(this.endDate, this.context)
  }

  // The getters below tell what kind of calendar entry this is, and read the data that only this kind has.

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

  /** Whether this calendar entry is time off, a sickness or an injury. */
  get isHiatus(): boolean {
    return timeOffAnnotations.includes(this.typeId)
  }

  get isCustomPlanHiatus(): boolean {
    return this.isHiatus && !!this.plannedActivityGroupId
  }

  /** Whether entries of this kind are only made by plans and stage races, not by members themselves. */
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

/** Makes a calendar entry without saving it: a note for one day, unless `fields` say otherwise. */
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

/** Time off, for example a holiday, for which a plan leaves days free. */
export interface Vacation extends Pick<AnnotationRow, 'id' | 'title' | 'typeId' | 'colorId'> {
  startDate: DateTime
  /** Last day of the time off, inclusive. May be null when it's a single day. */
  endDate: DateTime | null
  description: string
  adaptAroundVacation: boolean
  /** Whether this time off was on the calendar before the plan was built. */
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

/**
 * Last day of a calendar entry, inclusive. The duration is rounded to days, as some programs store an hour too much or too little when
 * summer time begins or ends.
 */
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
