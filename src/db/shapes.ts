// How a table is written:
//
//   export const devicePowerMatch = table('DevicePowerMatch', {
//     id: number.key,
//     deviceId: text,
//     mode: number.as<PowerMatchMode>().in('powerMatchMode').default(PowerMatchMode.AutoV2),
//     manualOffset: number.orNull.in('powerMatchManualOffset'),
//     lastUsed: moment.orNull,
//   })
//   export type DevicePowerMatch = Row<typeof devicePowerMatch>
//
// The key is always the property `id`, whatever its column is called: `id: number.key.in('workoutId')`. The database
// gives a number key that a new row lacks; a text key comes with the row. A table of translations has `id` (the
// translated row) as its only key here, though SQL adds the locale: what is found or deleted by id is found or deleted in
// every language. A view is written like a table.
//
// Kinds of columns:
//   number, text      as they are; `number.as<SensorType>()` and `text.as<Language>()` for enumerations
//   boolean           1 or 0
//   moment            a luxon DateTime in UTC, as ticks, to the second
//   momentText        the same as ISO text, to the millisecond
//   duration          a luxon Duration, in milliseconds
//   durationInSeconds the same in seconds
//   json              JSON text: `json.as<string[]>()`
// Each can be `.orNull`, `.in('itsColumn')` where column and property differ, and have a `.default(value)` for rows that
// are found or created. `.as<…>()` comes first.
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
  /** Its position in `columnsArray`. */
  readonly at: number
  readonly isPrimary?: boolean
  /** Absent where a value is stored as it is. */
  readonly converter?: Converter<T>
  readonly defaultValue?: T
}

export interface TableShape<R = any> {
  /** Also the name under which other processes hear of saved and deleted rows. */
  readonly tableName: string
  readonly columns: { readonly [P in keyof R]-?: ColumnShape<R[P]> }
  /** The same columns in the order of every statement. */
  readonly columnsArray: readonly ColumnShape[]
  /** The column that tells apart the rows of several members under one id. */
  readonly memberKey?: keyof R & string
}

/** The record of a table's row. */
export type Row<Shape> = Shape extends TableShape<infer R> ? R : never

export function table<C extends Record<string, Column<any>> & { id: Column<any> }>(tableName: string, columns: C): TableShape<RowOf<C>> {
  const columnsArray = Object.entries(columns).map(([propertyName, column]) => ({
    columnName: propertyName,
    propertyName,
    ...column.traits,
  }))
  return shape(tableName, columnsArray)
}

/** The shape of a table in which several members may each have a row of the same id. */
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
  /** Narrows the type; the stored form stays. */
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
