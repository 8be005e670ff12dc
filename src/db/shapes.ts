// Defines the tables of the database. An example:
//
//   export const devicePowerMatch = table('DevicePowerMatch', {
//     id: number.key,
//     deviceId: text,
//     mode: number.as<PowerMatchMode>().in('powerMatchMode').default(PowerMatchMode.AutoV2),
//     manualOffset: number.orNull.in('powerMatchManualOffset'),
//     lastUsed: moment.orNull,
//   })
//   export type DevicePowerMatchRow = Row<typeof devicePowerMatch>
//
// The primary key is always the property `id`, even if the column has another name: `id: number.key.in('workoutId')`. When a
// new row lacks a numeric id, the database assigns it; a text id must be set. A table of translations declares only `id` (the
// translated row) as its key, although the key in SQL also includes the locale: finding or deleting a row by id therefore
// affects all languages. Views are defined like tables.
//
// Types of columns:
//   number, text       stored unchanged; use `number.as<SensorType>()` and `text.as<Language>()` for enumerations
//   boolean            stored as 1 or 0
//   moment             a luxon DateTime in UTC, stored as ticks, cut to whole seconds
//   momentText         a luxon DateTime in UTC, stored as ISO text with milliseconds
//   duration           a luxon Duration, stored in milliseconds
//   durationInSeconds  a luxon Duration, stored in seconds
//   json               any value, stored as JSON text: `json.as<string[]>()`
// Options of columns: `.orNull`; `.in('itsColumn')` when the column has another name than the property; `.default(value)` for rows
// that `findOrCreate` creates. Put `.as<…>()` first.
import type { DateTime, Duration } from 'luxon'
import {
  booleanConverter,
  type Converter,
  isoDateTextConverter,
  jsonConverter,
  millisecondsDurationConverter,
  passNull,
  secondsDurationConverter,
  ticksDateConverter,
} from './converters'

export interface ColumnShape<T = any> {
  readonly columnName: string
  readonly propertyName: string
  /** The position of the column in the list of the table's columns, `columnsArray`. */
  readonly at: number
  readonly isPrimary?: boolean
  /** Converts values between the form that the code uses and the stored form. Undefined when they are the same. */
  readonly converter?: Converter<T>
  readonly defaultValue?: T
}

export interface TableShape<R = any> {
  /** The name of the database table. Notices about saved and deleted rows use it, too. */
  readonly tableName: string
  readonly columns: { readonly [P in keyof R]-?: ColumnShape<R[P]> }
  /** The columns of the table as a list. All SQL statements use this order. */
  readonly columnsArray: readonly ColumnShape[]
  /** In tables where several members may have a row with the same id: the column with the member's id. */
  readonly memberKey?: keyof R & string
}

/** The type of a record with all columns of a table. */
export type Row<Shape> = Shape extends TableShape<infer R> ? R : never

export function table<C extends Record<string, Column<any>> & { id: Column<any> }>(tableName: string, columns: C): TableShape<RowOf<C>> {
  const columnsArray = Object.entries(columns).map(([propertyName, column]) => ({
    columnName: propertyName,
    propertyName,
    ...column.traits,
  }))
  return shape(tableName, columnsArray)
}

/**
 * Returns the table's definition with the addition that several members may each have a row with the same id. `memberKey` is the column
 * with the member's id.
 */
export function withMemberKey<R>(shape: TableShape<R>, memberKey: keyof R & string): TableShape<R> {
  return { ...shape, memberKey }
}

function shape<R>(tableName: string, listed: Omit<ColumnShape, 'at'>[]): TableShape<R> {
  const columnsArray = listed.map((column, at) => ({ ...column, at }))
  if (!columnsArray.some((column) => column.isPrimary)) throw new Error(`No primary key found for table: ${tableName}`)
  const columns = Object.fromEntries(columnsArray.map((column) => [column.propertyName, column]))
  return { tableName, columns: columns as TableShape<R>['columns'], columnsArray }
}

type RowOf<C> = { [P in keyof C]: C[P] extends Column<infer T> ? T : never }

class Column<T> {
  constructor(readonly traits: Partial<ColumnShape<T>>) {}

  get key(): Column<T> {
    return new Column({ ...this.traits, isPrimary: true })
  }

  get orNull(): Column<T | null> {
    const { converter, defaultValue } = this.traits
    return new Column<T | null>({ ...this.traits, defaultValue, converter: converter && passNull(converter) })
  }

  in(columnName: string): Column<T> {
    return new Column({ ...this.traits, columnName })
  }

  default(defaultValue: T): Column<T> {
    return new Column({ ...this.traits, defaultValue })
  }
}

class Kind<T> extends Column<T> {
  /** Narrows the type of a column's values, for example to an enumeration. Their stored form stays the same. */
  as<X extends T>(): Column<X> {
    return new Column<X>(this.traits as Partial<ColumnShape<any>>)
  }
}

export const number = new Kind<number>({})
export const text = new Kind<string>({})
export const boolean = new Kind<boolean>({ converter: booleanConverter })
export const moment = new Kind<DateTime>({ converter: ticksDateConverter })
export const momentText = new Kind<DateTime>({ converter: isoDateTextConverter })
export const duration = new Kind<Duration>({ converter: millisecondsDurationConverter })
export const durationInSeconds = new Kind<Duration>({ converter: secondsDurationConverter })
export const json = new Kind<any>({ converter: jsonConverter })
