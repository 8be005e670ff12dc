import type { Model } from '../db/model'
import type { Keyed } from '../db/repository'
import type { DbSet } from '../db/sets'

/** Knows who is signed in, as something that can be followed. */
export interface Credentials {
  readonly memberId: number | null
}

/** The base of services and stores that offer the rows of a table. They hold nothing themselves: these are names for the window's set. */
export class OfferedRows<R extends Keyed, T extends Model<R>> {
  constructor(protected readonly set: DbSet<R, T>) {}

  /** In the order in which they came. */
  get entityList(): readonly T[] {
    return this.set.held?.all() ?? []
  }

  /** All of them are here. */
  get loaded(): boolean {
    return this.set.held?.isLoaded ?? false
  }

  /** Null until the row is there, for derived values: they are made anew then. */
  getOrFetch(id: R['id']): T | null {
    return this.set.held?.find('id', id)[0] ?? null
  }

  /** Reads all rows, once for each member. Never fails: the next call tries again. */
  async load(): Promise<void> {
    try {
      await this.set.load()
    } catch (error) {
      console.error(error)
    }
  }
}

/** For those who can wait for a row. */
export class EntityStoreService<R extends Keyed, T extends Model<R>> extends OfferedRows<R, T> {
  /** What the window holds. */
  readonly entities: Pick<ReadonlyMap<R['id'], T>, 'get' | 'has'> = {
    get: (id) => this.set.getFromCache(id),
    has: (id) => this.set.getFromCache(id) !== undefined,
  }

  get memberId(): number | null {
    return this.set.memberId
  }

  /** Answers a test that fails once somebody else has signed in. Work that waits for something drops its result then. */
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

  /** Writes what was edited, and new ones as a whole. */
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
