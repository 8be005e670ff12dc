import type { Model } from '../db/model'
import type { Keyed } from '../db/repository'
import type { DbSet } from '../db/sets'

/** The base of the main window's stores, which answer at once, for screens that can't wait. They hold nothing themselves: these are names for the window's set. */
export class WindowStore<R extends Keyed, T extends Model<R>> {
  constructor(protected readonly set: DbSet<R, T>) {}

  /** All of them are here. */
  get loaded(): boolean {
    return this.set.held?.isLoaded ?? false
  }

  /** In the order in which they came. */
  get entityList(): readonly T[] {
    return this.set.held?.all() ?? []
  }

  get(id: R['id']): T | null {
    return this.set.getFromCache(id) ?? null
  }

  /** Null until the row is there, for derived values: they are made anew then. */
  getOrFetch(id: R['id']): T | null {
    return this.set.held?.find('id', id)[0] ?? null
  }

  async fetchById(id: R['id']): Promise<T | null> {
    return (await this.set.held?.read('id', [id]))?.[0] ?? null
  }

  /** Reads all rows, once for each member. Never fails: the next call tries again. */
  async load(): Promise<void> {
    await this.set.load().catch(console.error)
  }
}
