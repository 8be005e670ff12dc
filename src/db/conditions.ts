// Conditions for database queries. The same condition also selects among the rows that a window has in memory:
//
//   db.deviceDetails.where((d) => and(d.supportsBluetooth.is(true), d.advertisingData.lower().trim().is(name)))
import type { SqlValue } from '../platform/machine'
import { toStored } from './converters'
import type { StoredRow } from './model'
import type { TableShape } from './shapes'

export interface Condition {
  /** The condition as SQL, in which "e1" stands for the table. */
  readonly sql: string
  readonly values: readonly SqlValue[]
  /** Tells whether a row in memory meets the condition. */
  test(row: StoredRow): boolean
}

export type Columns<R> = { readonly [P in keyof R]-?: Term<R[P]> }
export type Where<R> = (columns: Columns<R>) => Condition

export const and = (...conditions: Condition[]) => joined('AND', conditions, (row) => conditions.every((c) => c.test(row)))
export const or = (...conditions: Condition[]) => joined('OR', conditions, (row) => conditions.some((c) => c.test(row)))

function joined(word: string, conditions: Condition[], test: Condition['test']): Condition {
  return { sql: `(${conditions.map((c) => c.sql).join(` ${word} `)})`, values: conditions.flatMap((c) => c.values), test }
}

const known = new WeakMap<TableShape, unknown>()

export function columnsOf<R>(shape: TableShape<R>): Columns<R> {
  if (!known.has(shape)) {
    const terms = shape.columnsArray.map((column) => {
      const store = (value: unknown) => toStored(column, value, shape.tableName)
      return [column.propertyName, new Term(`e1.${column.columnName}`, (row) => row[column.at] ?? null, store)]
    })
    known.set(shape, Object.fromEntries(terms))
  }
  return known.get(shape) as Columns<R>
}

type Stored = NonNullable<SqlValue>

/**
 * A column of a table, from which conditions for queries are made. Values are compared in the form in which they are stored. As in SQL,
 * null only meets the condition `is(null)`.
 */
export class Term<T> {
  constructor(
    private readonly sql: string,
    private readonly read: (row: StoredRow) => SqlValue,
    private readonly store: (value: any) => SqlValue,
  ) {}

  is(value: T): Condition {
    return value === null ? this.#isNull(true) : this.#compare('=', value, (stored, wanted) => stored === wanted)
  }

  isNot(value: T): Condition {
    return value === null ? this.#isNull(false) : this.#compare('<>', value, (stored, wanted) => stored !== wanted)
  }

  below(value: NonNullable<T>): Condition {
    return this.#compare('<', value, (stored, wanted) => stored < wanted)
  }

  above(value: NonNullable<T>): Condition {
    return this.#compare('>', value, (stored, wanted) => stored > wanted)
  }

  atMost(value: NonNullable<T>): Condition {
    return this.#compare('<=', value, (stored, wanted) => stored <= wanted)
  }

  atLeast(value: NonNullable<T>): Condition {
    return this.#compare('>=', value, (stored, wanted) => stored >= wanted)
  }

  oneOf(values: readonly NonNullable<T>[]): Condition {
    return this.#among('IN', values, true)
  }

  noneOf(values: readonly NonNullable<T>[]): Condition {
    return this.#among('NOT IN', values, false)
  }

  contains(this: Term<string | null>, part: string): Condition {
    return this.#where(`INSTR(${this.sql}, ?) > 0`, part, (stored) => String(stored).includes(part))
  }

  isPartOf(this: Term<string | null>, whole: string): Condition {
    return this.#where(`INSTR(?, ${this.sql}) > 0`, whole, (stored) => whole.includes(String(stored)))
  }

  /** The text in small letters. Only A to Z are converted, like in SQLite's LOWER. */
  lower(this: Term<string | null>): Term<string | null> {
    return this.#through('LOWER', (text) => text.replace(/[A-Z]+/g, (letters) => letters.toLowerCase()))
  }

  /** The text without spaces at both ends. Other white space stays, like in SQLite's TRIM. */
  trim(this: Term<string | null>): Term<string | null> {
    return this.#through('TRIM', (text) => text.replace(/^ +| +$/g, ''))
  }

  #isNull(wanted: boolean): Condition {
    const sql = `${this.sql} IS ${wanted ? '' : 'NOT '}NULL`
    return { sql, values: [], test: (row) => (this.read(row) === null) === wanted }
  }

  #compare(operator: string, value: unknown, holds: (stored: Stored, wanted: Stored) => boolean): Condition {
    const wanted = this.store(value) as Stored
    return this.#where(`${this.sql} ${operator} ?`, wanted, (stored) => holds(stored, wanted))
  }

  /**
   * Returns the condition that the column's value is in the list, or isn't. The list is passed as a single JSON value, because SQLite
   * allows at most 32,766 values in a statement.
   */
  #among(operator: string, values: readonly unknown[], wanted: boolean): Condition {
    // As in SQL, a column that is null meets the condition `noneOf([])`, but not `noneOf` with any values.
    if (!values.length) return { sql: wanted ? '0' : '1', values: [], test: () => !wanted }
    const list = new Set(values.map(this.store))
    const sql = `${this.sql} ${operator} (SELECT value FROM json_each(?))`
    return this.#where(sql, JSON.stringify([...list]), (stored) => list.has(stored) === wanted)
  }

  #where(sql: string, value: SqlValue, holds: (stored: Stored) => boolean): Condition {
    const test = (row: StoredRow) => {
      const stored = this.read(row)
      return stored !== null && holds(stored)
    }
    return { sql, values: [value], test }
  }

  #through(name: string, change: (text: string) => string): Term<string | null> {
    const read = (row: StoredRow) => {
      const stored = this.read(row)
      return stored === null ? null : change(String(stored))
    }
    return new Term(`${name}(${this.sql})`, read, this.store)
  }
}
