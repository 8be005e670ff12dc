import { groupBy } from '../core/group-by'
import type { SqlValue } from '../platform/machine'
import { and, type Condition } from './conditions'
import type { Model } from './model'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/**
 * A relation between two tables. A row's column `fk` has the same value as the column `pk` of its related rows in `table`. Both columns are
 * `id` by default.
 */
export interface RowNavigation {
  table: TableShape
  /**
   * LEFT: a row has at most one related row. INNER: the same, and a query that includes the relation leaves out rows without one. Without a
   * type, there may be several related rows.
   */
  type?: 'LEFT' | 'INNER'
  fk?: string
  pk?: string
}

/**
 * Returns a row's related rows as far as they are in the window's memory. Missing ones are loaded, and observers run again when they
 * arrive.
 */
export function relatedTo(model: Model<any>, name: string): unknown {
  const { related, type, fk, pk } = navigation(model.dbSet!, name)
  // Use the unsaved edit of the column that refers to the related row: when the member changes it, screens show the new related row at
  // once.
  const key = (model.read(fk) ?? null) as SqlValue
  if (key === null) return null
  const found = related.held!.find(pk, key)
  return type ? (found[0] ?? null) : found
}

/**
 * Loads the related rows of all these rows, and then the rows that are related to those. The list of names is like "plan", "planCategory".
 */
export async function loadRelated(dbSet: Source, models: readonly Model<any>[], [name, ...deeper]: readonly string[]): Promise<void> {
  if (!name || !models.length) return
  const { related, type, fk, pk } = navigation(dbSet, name)
  // Where no rows are kept in memory, leave out objects that already have their related rows: the query may have loaded "plan" before it
  // loads "plan.planCategory".
  const lacking = related.held ? models : models.filter((model) => model.related(name) === undefined)
  const keys = new Set(lacking.map((model) => model.storedIn(fk)))
  keys.delete(null)
  if (related.held) await related.held.read(pk, [...keys])
  else {
    const found = keys.size ? await related.where((row) => and(row[pk]!.oneOf([...keys]), ...related.membership())).toArrayAsync() : []
    const byKey = groupBy(found, (one: Model<any>) => one.storedIn(pk))
    for (const model of lacking) {
      const own = byKey.get(model.storedIn(fk)) ?? []
      model.attach(name, type ? (own[0] ?? null) : own)
    }
  }
  await loadRelated(
    related,
    models.flatMap((model) => (model.related(name) ?? []) as Model<any>[]),
    deeper,
  )
}

/** Returns the condition that a row has a related one, if the relation requires it (INNER). */
export function requiredBy(dbSet: Source, path: string): Condition | undefined {
  const name = path.split('.')[0]!
  const { related, type, fk, pk } = navigation(dbSet, name)
  if (type !== 'INNER') return undefined
  const membership = related.membership()
  const column = related.table.columns[pk]!.columnName
  const where = membership.length ? ` WHERE ${membership.map((condition) => condition.sql).join(' AND ')}` : ''
  const { at, columnName } = dbSet.table.columns[fk]!
  return {
    // Conditions always call their table "e1". So the name stands for the related table inside the brackets, and for the queried one
    // outside.
    sql: `e1.${columnName} IN (SELECT e1.${column} FROM ${related.table.tableName} e1${where})`,
    values: membership.flatMap((condition) => condition.values),
    test: (row) => related.held!.find(pk, row[at]!).length > 0,
  }
}

type Source = Pick<DbSet, 'table' | 'context' | 'navigationConfig'>

function navigation(dbSet: Source, name: string) {
  const { table, type, fk = 'id', pk = 'id' } = dbSet.navigationConfig[name]!
  const related = dbSet.context.set(table)
  if (!related) throw new Error(`unable to find dataset for table: ${table.tableName}`)
  return { related, type, fk, pk }
}
