import { computed, type IComputedValue } from 'mobx'
import { groupBy } from '../core/group-by'
import { type Condition, columnsOf, type Where } from './conditions'
import { areSame } from './held-rows'
import type { Model, StoredRow } from './model'
import type { Order } from './query-builder'
import { requiredBy } from './related-rows'
import type { Keyed } from './repository'
import type { DbSet } from './sets'
import type { ColumnShape } from './shapes'

/**
 * The names of the properties through which a row's class offers related rows, such as "plan". They are recognised because the class
 * declares them as optional.
 */
export type Navigation<E> = {
  [P in keyof E]-?: 0 extends 1 & E[P] ? never : undefined extends E[P] ? (RelatedBy<E, P> extends never ? never : P) : never
}[keyof E] &
  string
type RelatedBy<E, P extends keyof E> = Extract<NonNullable<E[P]> extends readonly (infer Item)[] ? Item : NonNullable<E[P]>, Model<any>>

/** Names related rows that a query also loads: a property such as "plan", or a property of these rows, such as "plan.planCategory". */
export type Path<E> = 0 extends 1 & E
  ? string
  : Navigation<E> | { [P in Navigation<E>]: `${P}.${Navigation<RelatedBy<E, P>>}` }[Navigation<E>]

/**
 * A query for the rows of a table. Each method returns the same query, except the last one in the chain, which runs it:
 *
 *   db.activities.where((a) => a.type.is(ActivityType.Cycling)).include('metrics').orderBy('dateTime').toArrayAsync()
 */
export class EntityQuery<R extends Keyed, E extends Model<R>> {
  #where?: Condition
  #order: Order<R>[] = []
  #skip = 0
  #take?: number
  readonly #paths: string[] = []

  constructor(private readonly dbSet: DbSet<R, E>) {}

  where(where: Where<R>): this {
    this.#where = where(columnsOf(this.dbSet.table))
    return this
  }

  /** Also loads these related rows. If their relation is of the type INNER, the query leaves out rows without a related one. */
  include(...paths: Path<E>[]): this {
    this.#paths.push(...paths)
    return this
  }

  orderBy(...order: Order<R>[]): this {
    this.#order = order
    return this
  }

  skip(rows: number): this {
    this.#skip = rows
    return this
  }

  take(rows: number): this {
    this.#take = rows
    return this
  }

  toArrayAsync(): Promise<E[]> {
    return this.dbSet.objectsOf(() => this.read(), this.#paths)
  }

  async firstOrDefaultAsync(): Promise<E | undefined> {
    return (await this.take(1).toArrayAsync())[0]
  }

  /** Runs the query and returns the rows in the form in which the database stores them. */
  read(): Promise<readonly StoredRow[]> {
    return this.#read(this.dbSet.table.columnsArray, this.dbSet.heldScope())
  }

  /** Runs the query and returns plain records with the given columns. They don't follow later changes of the rows. */
  async select<P extends keyof R>(...columns: P[]): Promise<Pick<R, P>[]> {
    const { queryBuilder, valueConverter } = this.dbSet.repository
    const selected = queryBuilder.selectedColumns({ columns: columns.length ? columns : undefined })
    return valueConverter.toEntities(await this.#read(selected, this.dbSet.scope()), columns.length ? (columns as string[]) : undefined)
  }

  /**
   * Runs the query and returns a MobX value: the list of all rows in the window's memory that meet its condition. The list follows every
   * change. Order, `skip` and `take` only affect which rows are loaded. The condition is tested with the stored values, without edits and
   * translations, like in the database.
   */
  async toObservableArray(): Promise<IComputedValue<readonly E[]>> {
    let asked = this.dbSet.held
    asked?.followNew()
    const loaded = await this.toArrayAsync()
    if (!asked) return computed(() => loaded)
    const conditions = this.#conditions()
    const find = () => {
      const { held } = this.dbSet
      if (held && held !== asked) {
        // Another member has signed in, so load that member's rows.
        asked = held
        this.toArrayAsync().catch(() => (asked = undefined))
      }
      return held?.filter((row) => conditions.every((condition) => condition.test(row))) ?? []
    }
    return computed(find, { equals: areSame })
  }

  /** Returns the rows as `toObservableArray` does, but grouped by key. */
  async toMap<K>(key: (entity: E) => K): Promise<IComputedValue<ReadonlyMap<K, E[]>>> {
    const entities = await this.toObservableArray()
    return computed(() => groupBy(entities.get(), key))
  }

  #conditions(): Condition[] {
    return [this.#where, ...this.#paths.map((path) => requiredBy(this.dbSet, path))].filter((condition) => condition !== undefined)
  }

  async #read(columns: readonly ColumnShape[], scope: readonly Condition[]): Promise<readonly StoredRow[]> {
    const { connection, queryBuilder } = this.dbSet.repository
    if (this.#skip && this.#take === undefined) throw new Error('Must use take in order to use skip')
    const conditions = [...scope, ...this.#conditions()]
    const parts = [
      `SELECT ${columns.map((column) => `e1.${column.columnName}`).join(', ')} FROM ${this.dbSet.table.tableName} e1`,
      conditions.length && `WHERE ${conditions.map((condition) => condition.sql).join(' AND ')}`,
      this.#order.length && queryBuilder.toOrderByClause(this.#order),
      this.#take !== undefined && `LIMIT ${this.#take} OFFSET ${this.#skip}`,
    ]
    return connection.repositoryReadStatement(
      parts.filter(Boolean).join(' '),
      conditions.flatMap((condition) => condition.values),
    )
  }
}
