import { boolean, moment, number, type Row, table, text } from '../shapes'

/** Settings of this installation. The id of a member's setting ends with the member's id. */
export const globalSetting = table('GlobalSetting', {
  id: text.key,
  updated: moment,
  value: text,
})
export type GlobalSettingRow = Row<typeof globalSetting>

/** Updates of many rows that the web service has requested, and whether they have run on this computer. */
export const massUpdate = table('MassUpdate', {
  id: text.key,
  /** Null for updates that concern all members. */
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
export type MigrationRow = Row<typeof migration>
