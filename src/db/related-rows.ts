import { groupBy } from '../core/group-by'
import { and, type Condition } from './conditions'
import type { Entity } from './entity'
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

/** What a managed context holds. */
export function relatedTo({ dbSet, row }: Entity<any>, name: string): unknown {
  const { related, type, fk, pk } = navigation(dbSet, name)
  const key = row[fk]
  if (key === null) return null
  const found = related.getAllFromCache(pk, key)
  return type ? (found[0] ?? null) : found
}

/** Loads what the entities lead to, but for single rows that are there already. */
export async function loadRelated(dbSet: Source, entities: readonly Entity<any>[], [name, ...deeper]: readonly string[]): Promise<void> {
  if (!name || !entities.length) return
  const { related, type, fk, pk } = navigation(dbSet, name)
  // Of a list, a query for other rows may have brought a part.
  const lacking = type ? entities.filter((entity) => !entity.related(name)) : entities
  const keys = new Set(lacking.map((entity) => entity.row[fk]))
  keys.delete(null)
  const found = keys.size ? await related.where((row) => and(row[pk]!.oneOf([...keys]), ...related.membership())).toArrayAsync() : []
  if (!related.cache) {
    const byKey = groupBy(found, (entity: Entity<any>) => entity.row[pk])
    for (const entity of lacking) {
      const own = byKey.get(entity.row[fk]) ?? []
      entity.attach(name, type ? (own[0] ?? null) : own)
    }
  }
  await loadRelated(
    related,
    entities.flatMap((entity) => (entity.related(name) ?? []) as Entity<any>[]),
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
  return {
    // The inner "e1" is the related row.
    sql: `e1.${dbSet.table.columns[fk]!.columnName} IN (SELECT e1.${column} FROM ${related.table.tableName} e1${where})`,
    values: membership.flatMap((condition) => condition.values),
    test: (entity) => entity.related(name) !== null,
  }
}

type Source = Pick<DbSet, 'table' | 'context' | 'navigationConfig'>

function navigation(dbSet: Source, name: string) {
  const { table, type, fk = 'id', pk = 'id' } = dbSet.navigationConfig[name]!
  const related = dbSet.context.set(table)
  if (!related) throw new Error(`unable to find dataset for table: ${table.tableName}`)
  return { related, type, fk, pk }
}
