import type { DateTime } from 'luxon'
import type { StressEstimateType } from '../../enums/activity'
import type { AnnotationType as AnnotationKind, CustomPlanDiscipline, RacePriority } from '../../enums/calendar'
import type { Locale } from '../../enums/member'
import { duration, json, moment, number, type Row, table, text } from '../shapes'

/** A race of several days on the calendar. It's stored in the `data` of its calendar annotation. */
export interface StageEvent {
  /** The duration in seconds. */
  Duration: number | null
  StartDate: DateTime
  EndDate: DateTime
  IsTri: boolean
  Name: string
  Notes: string | null
  RacePriority: RacePriority
  StressEstimateType: StressEstimateType
  StressEstimateValue: number
  TargetDiscipline: CustomPlanDiscipline | null
}

/** What a calendar annotation refers to. Depending on its type: the id of a plan, a custom plan or one of its blocks, or a stage race. */
export type AnnotationData = number | { id: string; start?: DateTime } | StageEvent

export const annotation = table('Annotation', {
  id: text.key,
  created: moment,
  updated: moment,
  date: moment,
  /** How long the calendar annotation lasts, in whole days. The last day is `date` plus `duration` minus one day. */
  duration,
  memberId: number,
  plannedActivityGroupId: text.orNull,
  colorId: number,
  typeId: number.as<AnnotationKind>(),
  text: text.orNull,
  /** The time since midnight. */
  timeOfDay: duration.orNull,
  title: text,
  data: json.as<AnnotationData>().orNull,
})
export type AnnotationRow = Row<typeof annotation>

export const annotationType = table('AnnotationType', {
  id: number.as<AnnotationKind>().key,
  updated: moment,
  name: text,
})
export type AnnotationTypeRow = Row<typeof annotationType>

export const annotationTypeTranslation = table('AnnotationType_Translation', {
  id: number.as<AnnotationKind>().key,
  locale: text.as<Locale>(),
  name: text.orNull,
  updated: moment,
})

export const annotationColor = table('AnnotationColor', {
  id: number.key,
  annotationTypeId: number.as<AnnotationKind>(),
  darkHex: text,
  lightHex: text,
  display: text,
  updated: moment,
})
export type AnnotationColorRow = Row<typeof annotationColor>

export const annotationColorTranslation = table('AnnotationColor_Translation', {
  id: number.key,
  locale: text.as<Locale>(),
  display: text.orNull,
  updated: moment,
})
