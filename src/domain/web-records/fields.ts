// How the web service writes a record, as a table of its keys:
//
//   const trainerFields = { id: same, name: same, updated: moment }
//   readRecord(trainerFields, { id: 3, updated: '2026-02-01T08:00:00Z' })   // { id: 3, updated: DateTime }
import { DateTime, type Duration } from 'luxon'
import { DURATION_FORMAT, parseDuration } from '../helpers/dates'

/**
 * Column for a key of the web service's record, and how its value is converted. Without `read` or `write` the field is only
 * sent or only received.
 */
export interface WebField {
  /** Name of the column. Default: the key with a small first letter. */
  readonly column?: string
  /** Converts the value from the web service. If it returns undefined, the column isn't changed. */
  read?(value: any): unknown
  write?(value: any): unknown
}

/** Fields by the keys that the service sends, which may begin with a capital. */
export type WebFields = Readonly<Record<string, WebField>>

export const same: WebField = { read: (value) => value, write: (value) => value }
/** A time as ISO 8601 text. */
export const moment: WebField = {
  read: (text) => (text ? DateTime.fromISO(text, { zone: 'utc' }) : undefined),
  write: (time: DateTime | null) => time?.toUTC().toISO() ?? null,
}
/** Reads ISO 8601 text as milliseconds since 1970; NaN if it's invalid. Text without an offset is taken as UTC. */
export const millisecondsOf = (text: string): number => Date.parse(/T[\d:.]+$/.test(text) ? `${text}Z` : text)
/** Reads ISO 8601 text as a date; null if it's invalid. */
export function dateOf(text: string | null | undefined): Date | null {
  const milliseconds = text ? millisecondsOf(text) : Number.NaN
  return Number.isNaN(milliseconds) ? null : new Date(milliseconds)
}
/** A duration like "01:30:00", optionally with days before it and a fraction after it. */
export const duration: WebField = {
  read: (text) => (text ? parseDuration(text) : undefined),
  write: (length: Duration | null) => length?.toFormat(DURATION_FORMAT) ?? null,
}
/** Makes a field nullable. */
export const orNull = ({ read, write }: WebField): WebField => ({ read: (value) => read!(value) ?? null, write })
/** Replaces a missing value by a default, as older records lack some fields. */
export const orElse = (missing: unknown): WebField => ({ read: (value) => value ?? missing, write: (value) => value ?? missing })
/** A key of the service's records that has no column here. */
export const unread: WebField = {}

export const into = (column: string, field = same): WebField => ({ ...field, column })

/** Converts a record into columns. Keys that the record lacks are left out, so the stored columns keep their values. */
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
