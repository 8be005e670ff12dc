import { boolean, moment, number, type Row, table, text } from '../shapes'

/** Settings of this installation of the application. The id of a setting that belongs to a member ends with the member's id. */
export const globalSetting = table('GlobalSetting', {
  id: text.key,
  updated: moment,
  value: text,
})
export type GlobalSettingRow = Row<typeof globalSetting>

/** Notices of the web service that it has changed many rows at once, and whether this computer has already followed them. */
export const massUpdate = table('MassUpdate', {
  id: text.key,
  /** The member whose rows were changed; null for changes that concern all members. */
  memberId: number.orNull,
  isDone: boolean,
  ranOnAppVersion: text,
})
export type MassUpdateRow = Row<typeof massUpdate>

export const migration = table('Migration', {
  id: number.key,
  timestamp: number,
  name: text,
})
