// How the web service writes a record, as a table of its keys:
//
//   const trainerFields = { id: same, name: same, updated: moment }
//   readRecord(trainerFields, { id: 3, updated: '2026-02-01T08:00:00Z' })   // { id: 3, updated: DateTime }
import { DateTime, type Duration } from 'luxon'
import { DURATION_FORMAT, parseDuration } from '../helpers/dates'

/** What stands under a key, and what becomes of it in the row. Without `read` or `write` it goes one way only. */
export interface WebField {
  /** The key, beginning with a small letter, unless it says otherwise. */
  readonly column?: string
  /** Undefined leaves the column as it is. */
  read?(value: any): unknown
  write?(value: any): unknown
}

/** By the keys as the service sends them, with or without capitals. */
export type WebFields = Readonly<Record<string, WebField>>

export const same: WebField = { read: (value) => value, write: (value) => value }
/** A time as ISO text. */
export const moment: WebField = {
  read: (text) => (text ? DateTime.fromISO(text, { zone: 'utc' }) : undefined),
  write: (time: DateTime | null) => time?.toUTC().toISO() ?? null,
}
/** The same in milliseconds; NaN for what is no time. Without an offset it's in UTC, wherever the computer stands. */
export const millisecondsOf = (text: string): number => Date.parse(/T[\d:.]+$/.test(text) ? `${text}Z` : text)
/** The same as a date; null for what is no time. */
export function dateOf(text: string | null | undefined): Date | null {
  const milliseconds = text ? millisecondsOf(text) : Number.NaN
  return Number.isNaN(milliseconds) ? null : new Date(milliseconds)
}
/** "01:30:00", with days before that and a fraction after it. */
export const duration: WebField = {
  read: (text) => (text ? parseDuration(text) : undefined),
  write: (length: Duration | null) => length?.toFormat(DURATION_FORMAT) ?? null,
}
/** For a column that may be empty. */
export const orNull = ({ read, write }: WebField): WebField => ({ read: (value) => read!(value) ?? null, write })
/** What older records leave empty. */
export const orElse = (missing: unknown): WebField => ({ read: (value) => value ?? missing, write: (value) => value ?? missing })
/** Part of the service's records, but of no row here. */
export const unread: WebField = {}

export const into = (column: string, field = same): WebField => ({ ...field, column })

/** What the record lacks, the row lacks too: the stored column then stays as it is. */
export function readRecord<Row>(fields: WebFields, record: Readonly<Record<string, any>>): Partial<Row> {
  const row: Record<string, unknown> = {}
  for (const [key, { column = camelCase(key), read }] of Object.entries(fields)) {
    const value = record[key] === undefined ? undefined : read?.(record[key])
    if (value !== undefined) row[column] = value
  }
  return row as Partial<Row>
}

export function writeRecord(fields: WebFields, row: Readonly<Record<string, any>>): Record<string, unknown> {
  const record: Record<string, unknown> = {}
  for (const [key, { column = camelCase(key), write }] of Object.entries(fields)) {
    if (write) record[key] = write(row[column] ?? null)
  }
  return record
}

export const camelCase = (key: string) => key.charAt(0).toLowerCase() + key.slice(1)
