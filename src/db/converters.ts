import { DateTime, Duration } from 'luxon'
import { restored } from '../core/bus/package'
import type { SqlValue } from '../platform/machine'
import type { ColumnShape, TableShape } from './shapes'

/** How one column stores its values: `to` reads a stored value, `from` gives the form that a statement binds. */
export interface Converter<T> {
  to(stored: SqlValue): T
  from(value: T): SqlValue
}

/** Ticks of 100 ns from 0001-01-01 to 1970-01-01. */
const ticksAtEpoch = 621355968000000000
export const ticksPerSecond = 10_000_000
const ticksPerMillisecond = 10_000

/**
 * Whole seconds only, since their ticks are multiples of 128 and so pass through a JavaScript number without loss.
 * Ticks of other programs may hold milliseconds. They arrive rounded to 128 ticks, hence the half step before the
 * fraction is cut off.
 */
export const ticksDateConverter: Converter<DateTime> = {
  to: (stored) => DateTime.fromMillis(Math.floor((Number(stored) - ticksAtEpoch + 64) / ticksPerMillisecond), { zone: 'utc' }),
  from: (value) => Math.floor(valid(value).toSeconds()) * ticksPerSecond + ticksAtEpoch,
}

export const isoDateTextConverter: Converter<DateTime> = {
  to: (stored) => DateTime.fromISO(String(stored), { zone: 'utc' }),
  from: (value) => valid(value).toUTC().toISO()!,
}

export const millisecondsDurationConverter: Converter<Duration> = {
  to: (stored) => Duration.fromMillis(Number(stored)),
  from: (value) => valid(value).toMillis(),
}

export const secondsDurationConverter: Converter<Duration> = {
  to: (stored) => Duration.fromMillis(Number(stored) * 1000),
  from: (value) => valid(value).toMillis() / 1000,
}

export const booleanConverter: Converter<boolean> = {
  to: Boolean,
  from: (value) => (value ? 1 : 0),
}

/** JSON text. Times and durations inside it are stored as ISO text and come back as times and durations. */
export const jsonConverter: Converter<any> = {
  to: (stored) => JSON.parse(stored as string, convertJsonValue),
  from: (value) => (value === undefined ? null : JSON.stringify(value, isoText)),
}

/** The same converter for a column that may be empty. */
export function passNull<T>(converter: Converter<T>): Converter<T | null> {
  return {
    to: (stored) => (stored === null || stored === undefined ? null : converter.to(stored)),
    from: (value) => (value === null || value === undefined ? null : converter.from(value)),
  }
}

const timeOfDayText = /^\d\d:\d\d:\d\d$/
/** What people write there stays text, though "P90D" reads as a duration. */
const writtenByPeople = ['Name', 'Notes']

/** What a value inside a stored JSON text stands for, by its form and by the key that it stands under. */
export function convertJsonValue(key: string, value: unknown): unknown {
  if (typeof value !== 'string' || writtenByPeople.includes(key)) return value
  if ((key === 'TimeOfDay' || key === 'TimeOfDate') && timeOfDayText.test(value)) return Duration.fromISOTime(value)
  return restored(value)
}

/** Turns the rows of one table into records, and the values of records into what a statement binds. */
export class ValueConverter<R> {
  constructor(readonly tableShape: TableShape<R>) {}

  convertToSqlColumnValue(value: unknown, property: string): SqlValue {
    const column: ColumnShape | undefined = this.tableShape.columns[property as keyof R]
    if (!column) throw new Error(`${this.tableShape.tableName} has no column for "${property}"`)
    return toStored(column, value, this.tableShape.tableName)
  }

  /** Reads a row of values that stand in the order of the shape, or a record under the names of the columns. */
  toEntity(row: StoredRow, properties?: readonly string[]): R {
    return this.toEntities([row], properties)[0]!
  }

  toEntities(rows: readonly StoredRow[], properties?: readonly string[]): R[] {
    const { columnsArray, tableName } = this.tableShape
    const columns = properties ? columnsArray.filter((column) => properties.includes(column.propertyName)) : columnsArray
    return rows.map((row) => {
      const entity: Record<string, unknown> = {}
      for (const [at, column] of columns.entries()) {
        const stored = Array.isArray(row) ? row[at] : (row as Record<string, SqlValue>)[column.columnName]
        entity[column.propertyName] = fromStored(column, stored ?? null, tableName)
      }
      return entity as R
    })
  }
}

type StoredRow = readonly SqlValue[] | Readonly<Record<string, SqlValue>>

export function fromStored(column: ColumnShape, stored: SqlValue, tableName: string): unknown {
  try {
    return column.converter ? column.converter.to(stored) : stored
  } catch (error) {
    throw new Error(`${tableName}.${column.propertyName} can't be read from ${JSON.stringify(stored)}`, { cause: error })
  }
}

export function toStored(column: ColumnShape, value: unknown, tableName: string): SqlValue {
  try {
    return column.converter ? column.converter.from(value) : ((value ?? null) as SqlValue)
  } catch (error) {
    throw new Error(`${tableName}.${column.propertyName} can't hold ${value}`, { cause: error })
  }
}

function valid<T extends DateTime | Duration>(value: T): T {
  if (!value.isValid) throw new Error(`${value.invalidReason}: ${value.invalidExplanation}`)
  return value
}

/** Called with the record that holds the value, as the value itself has already been turned into text. */
function isoText(this: any, key: string, shown: unknown) {
  const value = this[key]
  if (DateTime.isDateTime(value)) return value.toUTC().toISO()
  if (Duration.isDuration(value)) return value.shiftTo('days', 'hours', 'minutes', 'seconds').toISO()
  return shown
}
