import { computed, type IComputedValue } from 'mobx'
import { groupBy } from '../core/group-by'
import { type Condition, columnsOf, type Where } from './conditions'
import type { Entity } from './entity'
import type { Order } from './query-builder'
import { requiredBy } from './related-rows'
import type { Keyed } from './repository'
import type { DbSet } from './sets'

/** The names of the properties under which an entity has the rows that belong to it. Its class declares them as optional. */
export type Navigation<E> = {
  [P in keyof E]-?: 0 extends 1 & E[P] ? never : undefined extends E[P] ? (RelatedBy<E, P> extends never ? never : P) : never
}[keyof E] &
  string
type RelatedBy<E, P extends keyof E> = Extract<NonNullable<E[P]> extends readonly (infer Item)[] ? Item : NonNullable<E[P]>, Entity<any>>

/** A navigation, or one of the rows behind it: "plan.planCategory". */
export type Path<E> = 0 extends 1 & E
  ? string
  : Navigation<E> | { [P in Navigation<E>]: `${P}.${Navigation<RelatedBy<E, P>>}` }[Navigation<E>]

/**
 * What is wanted of a set. Each call but the last returns the same query.
 *
 *   db.activities.where((a) => a.type.is(ActivityType.Cycling)).include('metrics').orderBy('dateTime').toArrayAsync()
 */
export class EntityQuery<R extends Keyed, E extends Entity<R>> {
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

  /** Loads the related rows, too. Of a navigation that must lead somewhere, rows without a related one are left out. */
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
    return this.dbSet.load(() => this.#read(), this.#paths)
  }

  async firstOrDefaultAsync(): Promise<E | undefined> {
    return (await this.take(1).toArrayAsync())[0]
  }

  /** Plain records of the given columns, which nothing keeps current. */
  async select<P extends keyof R>(...columns: P[]): Promise<Pick<R, P>[]> {
    return this.#read(columns.length ? columns : undefined)
  }

  /** All that the set holds and the query's condition takes, kept current. Order, skip and take count for the loading. */
  async toObservableArray(): Promise<IComputedValue<E[]>> {
    const loaded = await this.toArrayAsync()
    const { cache } = this.dbSet
    if (!cache) return computed(() => loaded)
    const conditions = this.#conditions()
    return computed(() => cache.all().filter((entity) => conditions.every((condition) => condition.test(entity))))
  }

  /** The same by keys. */
  async toMap<K>(key: (entity: E) => K): Promise<IComputedValue<ReadonlyMap<K, E[]>>> {
    const entities = await this.toObservableArray()
    return computed(() => groupBy(entities.get(), key))
  }

  #conditions(): Condition[] {
    return [this.#where, ...this.#paths.map((path) => requiredBy(this.dbSet, path))].filter((condition) => condition !== undefined)
  }

  async #read<P extends keyof R>(columns?: P[]): Promise<R[]> {
    const { connection, queryBuilder, valueConverter } = this.dbSet.repository
    if (this.#skip && this.#take === undefined) throw new Error('Must use take in order to use skip')
    const selected = queryBuilder.selectedColumns({ columns })
    const conditions = [...this.dbSet.scope(), ...this.#conditions()]
    const parts = [
      `SELECT ${selected.map((column) => `e1.${column.columnName}`).join(', ')} FROM ${this.dbSet.table.tableName} e1`,
      conditions.length && `WHERE ${conditions.map((condition) => condition.sql).join(' AND ')}`,
      this.#order.length && queryBuilder.toOrderByClause(this.#order),
      this.#take !== undefined && `LIMIT ${this.#take} OFFSET ${this.#skip}`,
    ]
    const rows = await connection.repositoryReadStatement(
      parts.filter(Boolean).join(' '),
      conditions.flatMap((condition) => condition.values),
    )
    return valueConverter.toEntities(rows, columns as string[])
  }
}
