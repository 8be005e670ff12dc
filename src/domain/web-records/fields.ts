// Describes the records of the web service. A table lists the fields of one kind of record and how to convert them:
//
//   const trainerFields = { id: same, name: same, updated: moment }
//   readRecord(trainerFields, { id: 3, updated: '2026-02-01T08:00:00Z' })   // { id: 3, updated: DateTime }
import { DateTime, type Duration } from 'luxon'
import { DURATION_FORMAT, parseDuration } from '../helpers/dates'

/**
 * How one field from the web service is stored: in which column, and how its value is converted. Without `read` or `write` the field is
 * only sent or only received.
 */
export interface WebField {
  /** Name of the database column. Default: the web service's name with a small first letter. */
  readonly column?: string
  /** Converts a value from the web service for the database. If it returns undefined, the column isn't changed. */
  read?(value: any): unknown
  write?(value: any): unknown
}

/** The fields of a record, by the names that the web service gives them. These may begin with a capital. */
export type WebFields = Readonly<Record<string, WebField>>

export const same: WebField = { read: (value) => value, write: (value) => value }
/** A time as ISO 8601 text. */
export const moment: WebField = {
  read: (text) => (text ? DateTime.fromISO(text, { zone: 'utc' }) : undefined),
  write: (time: DateTime | null) => time?.toUTC().toISO() ?? null,
}
/** Converts a date in ISO 8601 into milliseconds since 1970; NaN if it's invalid. Without a time zone it's taken as UTC. */
export const millisecondsOf = (text: string): number => Date.parse(/T[\d:.]+$/.test(text) ? `${text}Z` : text)
/** Converts a date in ISO 8601; null if it's invalid. */
export function dateOf(text: string | null | undefined): Date | null {
  const milliseconds = text ? millisecondsOf(text) : Number.NaN
  return Number.isNaN(milliseconds) ? null : new Date(milliseconds)
}
/** A field with a duration like "01:30:00", optionally with days before it and a fraction after it. */
export const duration: WebField = {
  read: (text) => (text ? parseDuration(text) : undefined),
  write: (length: Duration | null) => length?.toFormat(DURATION_FORMAT) ?? null,
}
/** Makes a field nullable. */
export const orNull = ({ read, write }: WebField): WebField => ({ read: (value) => read!(value) ?? null, write })
/** A field that older records lack. It then gets the default `missing`. */
export const orElse = (missing: unknown): WebField => ({ read: (value) => value ?? missing, write: (value) => value ?? missing })
/** A field of the web service's records that isn't stored here. */
export const unread: WebField = {}

export const into = (column: string, field = same): WebField => ({ ...field, column })

/**
 * Converts a record from the web service into database columns. Fields that it lacks are left out, so the stored columns keep their values.
 */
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
