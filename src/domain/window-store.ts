import type { Model } from '../db/model'
import type { Keyed } from '../db/repository'
import { OfferedRows } from '../members/entity-store'

/** Base class that gives the main window's screens rows of a database table. `get` returns at once, since screens can't wait. */
export class WindowStore<R extends Keyed, T extends Model<R>> extends OfferedRows<R, T> {
  get(id: R['id']): T | null {
    return this.set.getFromCache(id) ?? null
  }

  async fetchById(id: R['id']): Promise<T | null> {
    return (await this.set.held?.read('id', [id]))?.[0] ?? null
  }
}
