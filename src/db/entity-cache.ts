import { computed, type IComputedValue, observable, reaction, runInAction } from 'mobx'
import { DisposerBag } from '../core/disposer-bag'
import { groupBy } from '../core/group-by'
import type { Id } from './changes'
import type { Entity } from './entity'
import type { Keyed } from './repository'
import type { DbSet } from './sets'
import { Translations } from './translations'

/** The entities of a set in a managed context: one for each row, kept as the database has it. */
export class EntityCache<R extends Keyed, E extends Entity<R>> {
  /** What queries included: rows that come later get it, too. */
  readonly included = new Set<string>()
  readonly translations?: Translations
  readonly #entities = observable.map<Id, E>(undefined, { deep: false })
  readonly #indexes = new Map<string, IComputedValue<Map<unknown, E[]>>>()
  /** For each query under way, the rows that were deleted since it began. */
  readonly #deletions = new Set<Set<Id>>()
  readonly #disposers = new DisposerBag()

  constructor(private readonly dbSet: DbSet<R, E>) {
    const { context, table } = dbSet
    const changes = context.entityChangeManager
    this.#disposers.add(
      changes.addEntitiesSavedListener(table.tableName, (ids) => dbSet.reload(ids)),
      changes.addEntitiesDeletedListener(table.tableName, (ids) => this.#forget(ids)),
      reaction(
        () => dbSet.owner,
        () => this.#entities.clear(),
      ),
    )
    if (dbSet.translationTable) {
      this.translations = new Translations(context.set(dbSet.translationTable)!, () => [...this.#entities.keys()])
      this.#disposers.add(() => this.translations?.dispose())
    }
  }

  all(): E[] {
    return [...this.#entities.values()]
  }

  with(property: string, value: unknown): readonly E[] {
    if (property === 'id') return [this.#entities.get(value as Id)].filter((entity) => entity !== undefined)
    let index = this.#indexes.get(property)
    if (!index) {
      index = computed(() => groupBy(this.#entities.values(), (entity) => entity.row[property as keyof R]), { keepAlive: true })
      this.#indexes.set(property, index)
    }
    return index.get().get(value) ?? []
  }

  /** Takes rows in, but none that was deleted or belongs to someone else by the time they arrive. */
  async take(read: () => Promise<R[]>): Promise<E[]> {
    const { owner } = this.dbSet
    const deleted = new Set<Id>()
    this.#deletions.add(deleted)
    try {
      const rows = await read()
      await this.translations?.load(rows.map((row) => row.id))
      if (this.dbSet.owner !== owner) return []
      return runInAction(() => rows.filter((row) => !deleted.has(row.id)).map((row) => this.#take(row)))
    } finally {
      this.#deletions.delete(deleted)
    }
  }

  dispose() {
    this.#disposers.dispose()
    runInAction(() => this.#entities.clear())
  }

  #take(row: R): E {
    const held = this.#entities.get(row.id)
    held?.entityUpdate(row)
    const entity = held ?? this.dbSet.newEntity(row)
    this.#entities.set(row.id, entity)
    return entity
  }

  #forget(ids: readonly Id[]) {
    for (const deleted of this.#deletions) for (const id of ids) deleted.add(id)
    runInAction(() => ids.forEach((id) => this.#entities.delete(id)))
    // Another member's row may have had the same id.
    return this.dbSet.repository.isMemberKeyed ? this.dbSet.reload(ids) : undefined
  }
}
