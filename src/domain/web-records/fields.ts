// How the web service writes a record, as a table of its keys:
//
//   const trainerFields = webFields(trainer, { id: same, name: same, updated: moment })
//   readRecord(trainerFields, { id: 3, updated: '2026-02-01T08:00:00Z' })   // { id: 3, updated: DateTime }
import { DateTime, Duration } from 'luxon'
import { DURATION_FORMAT, parseDuration } from '../helpers/dates'

/** What stands under a key, and what becomes of it in the row. */
export interface WebField {
  /** Null for what no row has. Absent: the key, beginning with a small letter. */
  readonly column?: string | null
  read(value: any): unknown
  write(value: any): unknown
}

/** By the keys as the service sends them, with or without capitals. */
export type WebFields = Readonly<Record<string, WebField>>

const as = (read: WebField['read'], write: WebField['write'] = read): WebField => ({ read, write })
const passNull =
  <T>(convert: (value: T) => unknown) =>
  (value: T | null) =>
    value === null || value === '' ? null : convert(value)

export const same = as((value) => value)
/** A time as ISO text. */
export const moment = as(
  passNull((text: string) => DateTime.fromISO(text, { zone: 'utc' })),
  passNull((time: DateTime) => time.toUTC().toISO()),
)
/** "1:30:00", with days before that and a fraction after it. */
export const duration = as(
  passNull(parseDuration),
  passNull((length: Duration) => length.toFormat(DURATION_FORMAT)),
)
export const seconds = as(
  passNull((length: number) => Duration.fromMillis(length * 1000)),
  passNull((length: Duration) => length.as('seconds')),
)
/** A flag that older records leave empty. */
export const flag = (missing: boolean) => as((value) => value ?? missing)
/** Part of the service's record, but not of our row. */
export const unread: WebField = { column: null, read: () => undefined, write: () => undefined }

export const into = (column: string, field: WebField = same): WebField => ({ ...field, column })

/** What the record lacks, the row lacks too: the stored column then stays as it is. */
export function readRecord<Row = any>(fields: WebFields, record: Readonly<Record<string, any>>): Partial<Row> {
  const entries = Object.entries(fields).filter(([key, { column }]) => record[key] !== undefined && column !== null)
  return Object.fromEntries(entries.map(([key, field]) => [columnOf(key, field), field.read(record[key])])) as Partial<Row>
}

export function writeRecord(fields: WebFields, row: Readonly<Record<string, any>>): Record<string, unknown> {
  const entries = Object.entries(fields).filter(([, { column }]) => column !== null)
  return Object.fromEntries(entries.map(([key, field]) => [key, field.write(row[columnOf(key, field)] ?? null)]))
}

const columnOf = (key: string, { column }: WebField) => column ?? key.charAt(0).toLowerCase() + key.slice(1)
