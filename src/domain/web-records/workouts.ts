import type { WorkoutRow, WorkoutTranslationRow } from '../../db/tables/workouts'
import type { Locale } from '../../enums/member'
import { workoutTextColumns } from '../workouts/workout-text'
import { duration, into, moment, readRecord, same, unread, type WebFields } from './fields'

/** How the web service sends a workout. `Data` is the text of the workout's file. */
export const workoutFields: WebFields = {
  Id: same,
  AverageFtpPercent: same,
  ClientSupportLevel: same,
  Created: moment,
  Data: unread,
  Description: same,
  Duration: duration,
  ExternalProviderType: same,
  ExternalWorkoutId: same,
  FtpMultiplier: same,
  Goals: same,
  GroupId: unread,
  HasText: same,
  IntensityFactor: same,
  IsActive: same,
  MemberId: into('creatorId'),
  Name: same,
  OutsideEquivalentId: same,
  ProfileId: same,
  ProgressionId: same,
  ProgressionLevel: same,
  SortOrder: unread,
  Tss: same,
  Type: same,
  Updated: moment,
  WorkoutAlternateDescription: into('alternateDescription'),
}

export const workoutFromRecord = (record: Readonly<Record<string, any>>): Partial<WorkoutRow> => ({
  ...readRecord<WorkoutRow>(workoutFields, record),
  ...(typeof record.Data === 'string' && workoutTextColumns(record.Data)),
})

/** How the web service sends the texts of a workout in another language. */
export const workoutTranslationFields: WebFields = {
  id: same,
  description: same,
  alternateDescription: same,
  goalDescription: into('goals'),
  textData: same,
  updated: moment,
}

/**
 * Converts the translated texts of a workout. Missing ones become empty, as otherwise the text of the previously chosen language would
 * stay.
 */
export const workoutTranslationFromRecord = (record: Readonly<Record<string, any>>, locale: Locale): WorkoutTranslationRow => ({
  description: '',
  alternateDescription: null,
  goals: null,
  textData: null,
  ...(readRecord<WorkoutTranslationRow>(workoutTranslationFields, record) as Pick<WorkoutTranslationRow, 'id' | 'updated'>),
  locale,
})
