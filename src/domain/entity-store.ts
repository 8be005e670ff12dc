import type { DateTime } from 'luxon'
import { computed, makeObservable, observable, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import type { EntityChangeManager } from '../db/changes'
import type { Model } from '../db/model'
import type { Filter, Selection } from '../db/query-builder'
import type { Keyed, Repository } from '../db/repository'

/** Knows who is signed in, as something that can be followed. */
export interface Credentials {
  readonly memberId: number | null
}

/**
 * The base of the services that hold a table's rows in memory as objects of their own. They load them, write them and
 * follow what any process writes.
 *
 * A store belongs to the signed-in member. Work that waits for something takes `captureOwnership` first and drops its
 * result when another member has signed in meanwhile.
 */
export abstract class EntityStoreService<R extends Keyed, T extends Model<R>> {
  /** In the order in which they came. */
  readonly entities = observable.map<R['id'], T>(undefined, { deep: false })
  loaded = false
  loadedMemberId: number | null = null
  syncing = false
  /** In percent. */
  syncProgress = 0
  fetchesInFlight = 0
  /** The name under which this store writes. */
  protected readonly identity: string = crypto.randomUUID()
  #generation = 0
  #reloadInFlight?: { memberId: number | null; generation: number; done: Promise<void> }

  constructor(
    protected readonly repository: Repository<R>,
    protected readonly bus: MessageBus,
    protected readonly credentials: Credentials,
    entityChangeManager: EntityChangeManager,
  ) {
    makeObservable(this, {
      loaded: observable,
      loadedMemberId: observable,
      syncing: observable,
      syncProgress: observable,
      fetchesInFlight: observable,
      entityList: computed,
    })
    entityChangeManager.addEntitiesSavedListener(repository.entityName, (ids) => this.#takeSaved(ids))
    entityChangeManager.addEntitiesDeletedListener(repository.entityName, (ids) => this.#dropDeleted(ids))
    bus.subscribe(MessageType.SyncStarted, ({ metadata }) => this.#showSync(metadata.name, true))
    bus.subscribe(MessageType.SyncCompleted, ({ metadata }) => this.#showSync(metadata.name, false, 0))
    bus.subscribe(MessageType.SyncProgress, ({ metadata, info }) =>
      this.#showSync(metadata.name, this.syncing, Math.min(100, Math.ceil(100 * info.percentage))),
    )
  }

  // What a store decides

  protected abstract createDomainEntity(row: R): T

  fetch(selection: Selection<R> = {}): Promise<R[]> {
    return this.repository.all(selection)
  }

  /** May the store hold a row that was saved somewhere or read by its id? */
  protected canAddOrUpdateEntity(_row: R): boolean {
    return true
  }

  /** True where all that it holds is one member's, and goes when another signs in. */
  protected get isMemberScoped(): boolean {
    return false
  }

  /** The sync command whose progress the store shows. */
  protected get syncCommandName(): string | null {
    return null
  }

  /** After each load. */
  protected onLoaded(): void {}

  // What it holds

  get entityList(): T[] {
    return [...this.entities.values()]
  }

  get loading(): boolean {
    return this.fetchesInFlight > 0
  }

  get memberId(): number | null {
    return this.credentials.memberId
  }

  /** Answers a test that fails once the store belongs to someone else, or was emptied. */
  captureOwnership(): () => boolean {
    const { memberId } = this
    const generation = this.#generation
    return () => this.memberId === memberId && this.#generation === generation
  }

  unloadService() {
    this.#generation++
    runInAction(() => {
      this.entities.clear()
      this.loaded = false
      this.loadedMemberId = null
    })
  }

  // Reading

  async load(filter?: Filter<R>, markLoaded = true): Promise<void> {
    if (!this.loaded) await this.reload(filter, markLoaded)
  }

  /** Adds the rows that it doesn't hold yet. Who asks during a load waits for that one. */
  async reload(filter?: Filter<R>, markLoaded = true): Promise<void> {
    const { memberId, isMemberScoped } = this
    const generation = this.#generation
    const running = this.#reloadInFlight
    const isOurs = running && running.memberId !== null && running.memberId === memberId && running.generation === generation
    if (running && (isOurs || !isMemberScoped)) return running.done
    const load = { memberId, generation, done: this.#load(filter, markLoaded) }
    this.#reloadInFlight = load
    await load.done
    if (this.#reloadInFlight === load) this.#reloadInFlight = undefined
  }

  async get(id: R['id']): Promise<T | null> {
    const isOwned = this.captureOwnership()
    const held = this.entities.get(id)
    if (held) return held
    const row = await this.repository.find(id)
    return row && this.#enter(row, isOwned)
  }

  /** First those that it holds, then the others. */
  async batchGetByIds(ids: readonly R['id'][]): Promise<T[]> {
    const isOwned = this.captureOwnership()
    const held = ids.map((id) => this.entities.get(id)).filter((entity) => entity !== undefined)
    const missing = ids.filter((id) => !this.entities.has(id))
    const rows = missing.length ? await this.repository.get(missing) : []
    return [...held, ...rows.map((row) => this.#enter(row, isOwned))]
  }

  async fetchEntities(selection?: Selection<R>): Promise<T[]> {
    const isOwned = this.captureOwnership()
    return (await this.fetch(selection)).map((row) => this.#enter(row, isOwned))
  }

  /** Doesn't hold what it finds. */
  async fetchDomain(selection?: Selection<R>): Promise<T[]> {
    return (await this.fetch(selection)).map((row) => this.createDomainEntity(row))
  }

  // Writing

  async save(...entities: T[]): Promise<void> {
    await this.saveWhile(() => true, ...entities)
  }

  /** Holds them only if the check still passes when they are written, and answers whether it does. */
  async saveWhile(check: () => boolean, ...entities: T[]): Promise<boolean> {
    await this.repository.saveBatch(
      entities.map((entity) => entity.row),
      this.identity,
    )
    const isWanted = check()
    if (isWanted) this.setEntities(entities)
    return isWanted
  }

  async addOrUpdateEntity(entity: T): Promise<void> {
    await this.repository.save(entity.row, this.identity)
    if (this.canAddOrUpdateEntity(entity.row)) this.setEntity(entity)
  }

  findOrAddEntity(constraints: Partial<R>): Promise<T> {
    return this.findOrAddEntityWhile(() => true, constraints)
  }

  /** Holds it only if the check still passes when it's found. */
  async findOrAddEntityWhile(check: () => boolean, constraints: Partial<R>): Promise<T> {
    return this.#enter(await this.repository.findOrCreate(constraints, {}, this.identity), check)
  }

  async deleteEntity(entity: T): Promise<void> {
    await this.repository.delete(entity.row, this.identity)
    this.unsetEntity(entity.row.id)
  }

  async deleteByIdBatch(ids: readonly R['id'][]): Promise<void> {
    await this.repository.deleteByIdBatch(ids, this.identity)
    runInAction(() => ids.forEach((id) => this.unsetEntity(id)))
  }

  // Holding

  /** Answers the object that stands for the row from now on: the one that was held before, if there was one. */
  setEntity(entity: T): T {
    const { row } = entity
    const held = this.entities.get(row.id)
    if (held && held !== entity) this.updateFromSync(held, row)
    else if (!held) runInAction(() => this.entities.set(row.id, entity))
    return held ?? entity
  }

  setEntities(entities: readonly T[]) {
    runInAction(() => entities.forEach((entity) => this.setEntity(entity)))
  }

  unsetEntity(id: R['id']): T | null {
    const held = this.entities.get(id)
    runInAction(() => this.entities.delete(id))
    return held ?? null
  }

  /** Leaves an object alone that is newer by a second or more, unless the row has just been read again. */
  protected updateFromSync(target: T, source: R, isReread = false) {
    const [ours, theirs] = [target.row, source].map((row) => (row as { updated?: DateTime | null }).updated)
    if (!isReread && ours && theirs && Math.floor(ours.toSeconds()) > Math.floor(theirs.toSeconds())) {
      const line = `DomainService - ${this.repository.entityName} - in memory copy is newer than source`
      console.log(line, source.id, ours.toISO(), theirs.toISO())
    } else target.assign(source)
  }

  #enter(row: R, isWanted: () => boolean): T {
    const held = this.entities.get(row.id)
    if (held) return held
    const entity = this.createDomainEntity(row)
    return isWanted() && this.canAddOrUpdateEntity(row) ? this.setEntity(entity) : entity
  }

  async #load(filter: Filter<R> | undefined, markLoaded: boolean): Promise<void> {
    const { memberId } = this
    const isOwned = this.captureOwnership()
    const start = performance.now()
    runInAction(() => {
      this.fetchesInFlight++
      if (markLoaded) this.loaded = false
    })
    try {
      const rows = await this.fetch({ filter, exclude: ofIds<R>([...this.entities.keys()]) })
      if (!this.isMemberScoped || (memberId !== null && isOwned())) {
        runInAction(() => {
          this.setEntities(rows.map((row) => this.createDomainEntity(row)))
          if (this.isMemberScoped) this.loadedMemberId = memberId
          if (markLoaded) this.loaded = true
        })
      }
    } catch (error) {
      console.error(error)
    }
    console.debug('load complete', this.repository.entityName, performance.now() - start)
    runInAction(() => this.fetchesInFlight--)
    if (this.loaded) this.onLoaded()
  }

  async #takeSaved(ids: readonly R['id'][]) {
    const rows = await this.repository.all({ filter: ofIds<R>(ids) })
    runInAction(() => {
      for (const row of rows.filter((row) => this.canAddOrUpdateEntity(row))) {
        const held = this.entities.get(row.id)
        if (held) this.updateFromSync(held, row, true)
        else this.setEntity(this.createDomainEntity(row))
      }
    })
  }

  async #dropDeleted(ids: readonly R['id'][]) {
    const isOwned = this.captureOwnership()
    // The row of another member may have had the same id.
    const left = this.repository.isMemberKeyed ? await this.repository.get(ids) : []
    const leftIds = new Set(left.map((row) => row.id))
    if (isOwned()) runInAction(() => ids.filter((id) => !leftIds.has(id)).forEach((id) => this.unsetEntity(id)))
  }

  #showSync(command: string, syncing: boolean, progress = this.syncProgress) {
    if (command !== this.syncCommandName) return
    runInAction(() => {
      this.syncing = syncing
      this.syncProgress = progress
    })
  }
}

const ofIds = <R extends Keyed>(ids: readonly R['id'][]) => ({ id: ids }) as unknown as Filter<R>
