import { DefaultLogger } from '../core/logging/default-logger'
import type { Model } from '../db/model'
import type { Keyed } from '../db/repository'
import type { DbSet } from '../db/sets'

/** The id of the signed-in member; observable. */
export interface Credentials {
  readonly memberId: number | null
}

/** The base of classes that offer the rows of a table. They keep no rows of their own, but return those that the window has in memory. */
export class OfferedRows<R extends Keyed, T extends Model<R>> {
  constructor(protected readonly set: DbSet<R, T>) {}

  /** All rows of the table that the window has in memory, in the order in which they were loaded. */
  get entityList(): readonly T[] {
    return this.set.held?.all() ?? []
  }

  /** True once all rows of the table are loaded. */
  get loaded(): boolean {
    return this.set.held?.isLoaded ?? false
  }

  /** Returns the row with this id, or null until it has been fetched. Observers run again when it arrives. */
  getOrFetch(id: R['id']): T | null {
    return this.set.held?.find('id', id)[0] ?? null
  }

  /** Loads all rows of the table, once for each member who signs in. Never throws; after a failure the next call tries again. */
  async load(): Promise<void> {
    try {
      await this.set.load()
    } catch (error) {
      new DefaultLogger('OfferedRows').log(`${this.set.table.tableName} could not be loaded:`, error)
    }
  }
}

/** Offers the rows of a table, with asynchronous methods that read, write and delete them. */
export class EntityStoreService<R extends Keyed, T extends Model<R>> extends OfferedRows<R, T> {
  /** The rows that the window already has in memory, by their id. */
  readonly entities: Pick<ReadonlyMap<R['id'], T>, 'get' | 'has'> = {
    get: (id) => this.set.getFromCache(id),
    has: (id) => this.set.getFromCache(id) !== undefined,
  }

  get memberId(): number | null {
    return this.set.memberId
  }

  /**
   * Returns a function that tells whether the present member is still signed in. Asynchronous work calls it before it stores its result.
   */
  captureOwnership(): () => boolean {
    const { held } = this.set
    return () => held?.isCurrent ?? false
  }

  async get(id: R['id']): Promise<T | null> {
    return (await this.batchGetByIds([id]))[0] ?? null
  }

  async batchGetByIds(ids: readonly R['id'][]): Promise<T[]> {
    return (await this.set.held?.read('id', ids)) ?? []
  }

  /** Saves rows: of existing ones only the edited columns, new ones as a whole. */
  async save(...entities: T[]): Promise<void> {
    await this.set.saveBatch(entities)
  }

  async addOrUpdateEntity(entity: T): Promise<void> {
    await this.set.save(entity)
  }

  async findOrAddEntity(constraints: Partial<R>): Promise<T> {
    const { id } = await this.set.findOrCreate(constraints)
    return (await this.get(id))!
  }

  async deleteEntity(entity: T): Promise<void> {
    await this.set.delete(entity)
  }

  async deleteByIdBatch(ids: readonly R['id'][]): Promise<void> {
    await this.set.deleteByIdBatch(ids)
  }
}
