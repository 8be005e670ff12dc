import { groupBy } from '../core/group-by'
import type { SqlValue } from '../platform/machine'
import { and, type Condition } from './conditions'
import type { Model } from './model'
import type { DbSet } from './sets'
import type { TableShape } from './shapes'

/** How a row leads to rows of another table: to those whose `pk` is what it has under `fk`. Both are `id` by default. */
export interface NavigationEntry {
  table: TableShape
  /** INNER where a query that includes it wants only rows that have a related one. Without a type there may be many. */
  type?: 'LEFT' | 'INNER'
  fk?: string
  pk?: string
}

/** What the window holds. What it lacks is read: who follows the answer gets it then. */
export function relatedTo(model: Model<any>, name: string): unknown {
  const { related, type, fk, pk } = navigation(model.dbSet!, name)
  // As it reads now: a screen follows it to another row.
  const key = (model.read(fk) ?? null) as SqlValue
  if (key === null) return null
  const found = related.held!.find(pk, key)
  return type ? (found[0] ?? null) : found
}

/** Reads what the rows lead to. */
export async function loadRelated(dbSet: Source, models: readonly Model<any>[], [name, ...deeper]: readonly string[]): Promise<void> {
  if (!name || !models.length) return
  const { related, type, fk, pk } = navigation(dbSet, name)
  // Elsewhere a shorter path may have brought them.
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

/** That a row leads somewhere, if its navigation says that it must. */
export function requiredBy(dbSet: Source, path: string): Condition | undefined {
  const name = path.split('.')[0]!
  const { related, type, fk, pk } = navigation(dbSet, name)
  if (type !== 'INNER') return undefined
  const membership = related.membership()
  const column = related.table.columns[pk]!.columnName
  const where = membership.length ? ` WHERE ${membership.map((condition) => condition.sql).join(' AND ')}` : ''
  const { at, columnName } = dbSet.table.columns[fk]!
  return {
    // The inner "e1" is the related row.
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
