import type { SqlValue, Statement } from '../platform/machine'
import type { Id } from './changes'
import { ticksPerSecond, ValueConverter } from './converters'
import type { ColumnShape, TableShape } from './shapes'

export type MemberId = number | null

/** Selects rows by their columns. The required value of a column is a single value, null, a list of allowed values, or a range. */
export type Filter<R> = { readonly [P in keyof R]?: R[P] | readonly R[P][] | { between: { low: R[P]; high: R[P] } } }

export type Order<R> = keyof R | { key: keyof R; direction: 'ASC' | 'DESC' }

export interface Selection<R> {
  filter?: Filter<R>
  /** Rows whose columns have these values are left out. */
  exclude?: Filter<R>
  orderBy?: Order<R> | readonly Order<R>[]
  limit?: { limit: number; offset: number }
  columns?: readonly (keyof R)[]
  columnsExcluded?: readonly (keyof R)[]
  /** Returns additional SQL for a query, such as a JOIN, which follows the table's name. `alias` is the table's name in the statement. */
  joinConstraint?(alias: string): string
}

type Built = Required<Statement>

/**
 * Builds the SQL statements for a table. In tables where several members may have a row with the same id, every statement with an id also
 * contains the member.
 */
export class QueryBuilder<R extends object> {
  readonly primaryKey: ColumnShape
  readonly memberKey?: ColumnShape
  readonly #table: string
  readonly #columns: readonly ColumnShape[]
  readonly #names: string

  constructor(
    readonly tableShape: TableShape<R>,
    private readonly valueConverter = new ValueConverter(tableShape),
  ) {
    this.#table = tableShape.tableName
    this.#columns = tableShape.columnsArray
    this.#names = this.#columns.map((column) => column.columnName).join(', ')
    this.primaryKey = this.#columns.find((column) => column.isPrimary)!
    this.memberKey = tableShape.memberKey && tableShape.columns[tableShape.memberKey]
  }

  buildAllQuery(selection: Selection<R> = {}): Built {
    const where = this.toWhereClause(selection.filter, selection.exclude)
    const columns = this.selectedColumns(selection).map((column) => `e1.${column.columnName}`)
    const parts = [
      `SELECT ${columns.join(', ')} FROM ${this.#table} e1`,
      selection.joinConstraint?.('e1'),
      where.sql,
      selection.orderBy && this.toOrderByClause(selection.orderBy),
      selection.limit && `LIMIT ${selection.limit.limit} OFFSET ${selection.limit.offset}`,
    ]
    return { sql: parts.filter(Boolean).join(' '), values: where.values }
  }

  selectedColumns({ columns, columnsExcluded }: Pick<Selection<R>, 'columns' | 'columnsExcluded'>): ColumnShape[] {
    return this.#columns.filter(({ propertyName }) => {
      const property = propertyName as keyof R
      return (!columns || columns.includes(property)) && !columnsExcluded?.includes(property)
    })
  }

  buildFindQuery(id: Id, member: MemberId = null): Built {
    return this.#byKey(`SELECT ${this.#names} FROM ${this.#table}`, '= ?', this.#stored('id', id), member)
  }

  buildGetQuery(ids: readonly Id[], member: MemberId = null): Built {
    return this.#byKey(`SELECT ${this.#names} FROM ${this.#table}`, inList, this.#storedList('id', ids), member)
  }

  buildDeleteByIdQuery(id: Id, member: MemberId = null): Built {
    return this.#byKey(`DELETE FROM ${this.#table}`, '= ?', this.#stored('id', id), member)
  }

  /** Builds a statement that deletes rows and returns the ids of those that existed. */
  buildDeleteByBatchIdQuery(ids: readonly Id[], member: MemberId = null): Built {
    const { sql, values } = this.#byKey(`DELETE FROM ${this.#table}`, inList, this.#storedList('id', ids), member)
    return { sql: `${sql} RETURNING ${this.primaryKey.columnName}`, values }
  }

  /** Builds a statement that writes every column of a row. Columns that the record lacks are stored as empty. */
  buildSaveQuery(entity: Partial<R>): Built {
    return this.#replace(this.#columns.map(({ propertyName }) => ['?', [this.#stored(propertyName, entity[propertyName as keyof R])]]))
  }

  /** Builds a statement that writes only the columns in the record. If the row exists, its other columns keep their values. */
  buildUpsertQuery(entity: Partial<R>, member: MemberId = null): Built {
    const id = this.#stored('id', (entity as any).id)
    return this.#replace(
      this.#columns.map((column) => {
        if (column.propertyName in entity) return ['?', [this.#stored(column.propertyName, entity[column.propertyName as keyof R])]]
        if (column === this.memberKey) return ['?', [member]]
        const kept = this.#byKey(`SELECT ${column.columnName} FROM ${this.#table}`, '= ?', id, member)
        return [`(${kept.sql})`, kept.values]
      }),
    )
  }

  /**
   * Builds an UPDATE statement. The changed columns that `times` names get a time at least one second later than any that the row had in
   * them. Otherwise the sync could take the change for an older one, if the computer's clock is behind.
   */
  buildUpdateStatement(changes: Partial<R>, where?: Filter<R>, times: readonly (keyof R & string)[] = []): Built {
    const properties = Object.keys(changes)
    const clause = this.toWhereClause(where)
    const changed = times.filter((time) => time in changes)
    const next = changed.map((time) => `COALESCE(${this.#column(time).columnName}, 0) + ${ticksPerSecond}`).join(', ')
    const sets = properties.map((property) => {
      const isTime = changed.includes(property as keyof R & string)
      return `${this.#column(property).columnName} = ${isTime ? `MAX(?, ${next})` : '?'}`
    })
    return {
      sql: `UPDATE ${this.#table} SET ${sets.join(', ')} ${clause.sql}`.trim(),
      values: [...properties.map((property) => this.#stored(property, changes[property as keyof R])), ...clause.values],
    }
  }

  buildUpdateByKeyStatement(changes: Partial<R>, id: Id, member: MemberId = null, times?: readonly (keyof R & string)[]): Built {
    const key: Filter<any> = this.memberKey ? { id, [this.memberKey.propertyName]: member } : { id }
    return this.buildUpdateStatement(changes, key, times)
  }

  /** Builds a statement that inserts a row with the values of both records, unless a row with the values of `criteria` exists. */
  buildFindOrCreate(criteria: Partial<R>, initialValues: Partial<R> = {}): Built {
    const twice = Object.keys(initialValues).find((property) => property in criteria)
    if (twice) throw new Error(`Attempting to set an initial value that is also in the search criteria for column ${twice}.`)
    const row = { ...criteria, ...initialValues }
    const columns = Object.keys(row).map((property) => this.#column(property).columnName)
    const stored = Object.entries(row).map(([property, value]) => this.#stored(property, value))
    const sought = columns.slice(0, Object.keys(criteria).length)
    return {
      sql:
        `INSERT INTO ${this.#table} (${columns.join(', ')}) SELECT ${columns.map(() => '?').join(', ')} ` +
        `WHERE NOT EXISTS (SELECT 1 FROM ${this.#table} WHERE ${sought.map((column) => `${column} IS ?`).join(' AND ')})`,
      values: [...stored, ...stored.slice(0, sought.length)],
    }
  }

  toWhereClause(filter: Filter<R> = {}, exclude: Filter<R> = {}): Built {
    const conditions = [
      ...Object.entries(filter).map(([property, value]) => this.#condition(property, value, '')),
      ...Object.entries(exclude).map(([property, value]) => this.#condition(property, value, 'NOT ')),
    ].filter((condition) => condition !== undefined)
    return {
      sql: conditions.length ? `WHERE ${conditions.map(({ sql }) => sql).join(' AND ')}` : '',
      values: conditions.flatMap(({ values }) => values),
    }
  }

  toOrderByClause(order: Order<R> | readonly Order<R>[]): string {
    const terms = [order].flat().map((term) => {
      const { key, direction = '' } = typeof term === 'object' ? (term as { key: keyof R; direction: string }) : { key: term }
      return `${this.#column(key as string).columnName} ${direction}`.trim()
    })
    return `ORDER BY ${terms.join(', ')}`
  }

  #condition(property: string, value: unknown, not: '' | 'NOT '): Built | undefined {
    const column = this.tableShape.columns[property as keyof R]?.columnName
    if (!column) return void console.log(`No Column metadata for: ${property}`)
    if (value === null) return { sql: `${column} IS ${not}NULL`, values: [] }
    if (Array.isArray(value)) return { sql: `${column} ${not}${inList}`, values: [this.#storedList(property, value)] }
    const range = (value as { between?: { low: unknown; high: unknown } } | undefined)?.between
    if (range) {
      return { sql: `${column} ${not}BETWEEN ? AND ?`, values: [this.#stored(property, range.low), this.#stored(property, range.high)] }
    }
    return { sql: `${column} ${not ? '<>' : '='} ?`, values: [this.#stored(property, value)] }
  }

  #byKey(statement: string, operator: string, key: SqlValue, member: MemberId): Built {
    const sql = `${statement} WHERE ${this.primaryKey.columnName} ${operator}`
    return this.memberKey ? { sql: `${sql} AND ${this.memberKey.columnName} = ?`, values: [key, member] } : { sql, values: [key] }
  }

  #replace(terms: [sql: string, values: Built['values']][]): Built {
    return {
      sql: `INSERT OR REPLACE INTO ${this.#table} (${this.#names}) VALUES (${terms.map(([sql]) => sql).join(', ')})`,
      values: terms.flatMap(([, values]) => values),
    }
  }

  #column(property: string): ColumnShape {
    const column = this.tableShape.columns[property as keyof R]
    if (!column) throw new Error(`Did not find column for property ${property}`)
    return column
  }

  #stored = (property: string, value: unknown) => this.valueConverter.convertToSqlColumnValue(value, property)

  #storedList = (property: string, values: readonly unknown[]) => JSON.stringify(values.map((value) => this.#stored(property, value)))
}

/** SQL for "is in the list". The list is passed as a single JSON value, because SQLite allows at most 32,766 values in a statement. */
const inList = 'IN (SELECT value FROM json_each(?))'
