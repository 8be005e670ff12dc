import { observable, runInAction } from 'mobx'
import type { MessageBus } from '../core/bus/message-bus'
import { type Message, MessageType } from '../core/bus/message-type'
import { chunks } from '../core/chunks'
import { DisposerBag } from '../core/disposer-bag'
import { gathered } from '../core/gathered'
import type { SignedInMember } from '../db/context'
import type { Keyed } from '../db/repository'
import type { DbSet } from '../db/sets'

/** Long lists of ids are read in parts, so that other reads of the window needn't wait for all of them. */
export const idsPerRead = 500

/**
 * The base of the main window's stores: they answer at once, for screens that can't wait, and keep what they hold as the
 * database has it. A store belongs to whoever was signed in when it last loaded or fetched something.
 */
export abstract class WindowStore<R extends Keyed, T> {
  readonly byId = observable.map<R['id'], T>(undefined, { deep: false })
  /** The name under which the store writes. It doesn't read again what it has written itself. */
  protected readonly identifier: string = crypto.randomUUID()
  readonly #loaded = observable.box(false)
  readonly #fetches = new Map<R['id'], Promise<void>>()
  /** Lists ask for each of their rows: one by one, a list of thousands would be made anew for each. */
  readonly #fetch = gathered(async (ids: R['id'][]) => {
    try {
      await this.#readByIds(ids)
    } catch (error) {
      console.error(`Failed to load ${this.title}`, error)
      throw error
    }
  })
  readonly #changedIds = new Set<R['id']>()
  readonly #disposers = new DisposerBag()
  #memberId: number | null = null
  #load?: Promise<void>
  #isLoading = false
  #isRefreshing = false

  /** `title` names the rows in the plural, for the console. */
  constructor(
    protected readonly set: DbSet<R>,
    protected readonly members: SignedInMember,
    bus: MessageBus,
    private readonly title: string,
  ) {
    this.#disposers.add(
      bus.subscribe(MessageType.EntitiesSaved, (change) => this.#follow(change)),
      bus.subscribe(MessageType.EntitiesDeleted, (change) => this.#follow(change)),
    )
  }

  /** What the store holds for a row: what it holds already, brought up to date, or something new. */
  protected abstract hold(row: R, held?: T): T

  get loaded(): boolean {
    return this.#loaded.get()
  }

  get entityList(): T[] {
    return [...this.byId.values()]
  }

  get(id: R['id']): T | null {
    return this.byId.get(id) ?? null
  }

  /** Null until the row is there, for derived values: they are made anew then. */
  getOrFetch(id: R['id']): T | null {
    const held = this.get(id)
    // What a store that has read everything lacks doesn't exist.
    if (held === null && !this.loaded) this.fetchById(id).catch(() => {})
    return held
  }

  /** Reads all rows, once for each member. Never fails: the next call tries again. */
  async load(): Promise<void> {
    if (this.#owner() === null) return
    if (!this.#load) {
      const load = this.#readAll().catch((error) => {
        console.error(`Failed to load ${this.title}`, error)
        if (this.#load === load) this.#load = undefined
      })
      this.#load = load
    }
    await this.#load
  }

  async reload(): Promise<void> {
    this.#load = undefined
    await this.load()
  }

  async fetchById(id: R['id']): Promise<T | null> {
    const isOwned = this.captureOwnership()
    const held = this.get(id)
    if (held !== null || !isOwned()) return held
    const fetch = this.#fetches.get(id) ?? this.#fetch(id)
    this.#fetches.set(id, fetch)
    try {
      await fetch
    } finally {
      if (this.#fetches.get(id) === fetch) this.#fetches.delete(id)
    }
    return isOwned() ? this.get(id) : null
  }

  dispose() {
    this.#disposers.dispose()
  }

  /** Answers a test that fails once somebody else is signed in or the store is disposed. */
  protected captureOwnership(): () => boolean {
    const owner = this.#owner()
    return () => owner !== null && this.#owner() === owner
  }

  protected index(row: R): T {
    const entity = this.hold(row, this.byId.get(row.id))
    runInAction(() => this.byId.set(row.id, entity))
    return entity
  }

  /** Empties the store when somebody else has signed in. Null while nobody is. */
  #owner(): number | null {
    if (this.#disposers.isDisposed) return null
    const memberId = this.members.current?.id ?? null
    if (memberId !== this.#memberId) {
      this.#memberId = memberId
      this.#load = undefined
      this.#fetches.clear()
      runInAction(() => {
        this.byId.clear()
        this.#loaded.set(false)
      })
    }
    return memberId
  }

  async #readAll() {
    const isOwned = this.captureOwnership()
    this.#isLoading = true
    const rows = await this.#read().finally(() => (this.#isLoading = false))
    if (!isOwned()) return
    runInAction(() => {
      this.byId.replace(rows.map((row) => [row.id, this.hold(row, this.byId.get(row.id))]))
      this.#loaded.set(true)
    })
  }

  #read(ids?: readonly R['id'][]): Promise<R[]> {
    const query = ids ? this.set.where((row) => row.id.oneOf(ids as NonNullable<R['id']>[])) : this.set.query()
    return query.select<keyof R>() as Promise<R[]>
  }

  #follow({ type, name, ids, source }: Message<typeof MessageType.EntitiesSaved | typeof MessageType.EntitiesDeleted>) {
    // A load that is under way may have read the rows before the store wrote them.
    const isKnown = source === this.identifier && !this.#isLoading
    if (name !== this.set.table.tableName || isKnown) return
    if (type === MessageType.EntitiesDeleted) runInAction(() => ids.forEach((id) => this.byId.delete(id)))
    for (const id of ids) this.#changedIds.add(id)
    if (!this.#isRefreshing) void this.#refresh()
  }

  async #refresh() {
    this.#isRefreshing = true
    try {
      while (this.#changedIds.size) {
        await this.#load // What it brings may be older than the change.
        await this.#readChanged()
      }
    } catch (error) {
      console.error(`Failed to refresh ${this.title} after an entity change`, error)
    }
    this.#isRefreshing = false
  }

  async #readChanged() {
    const changed = [...this.#changedIds]
    this.#changedIds.clear()
    // A store that nobody has loaded keeps up only what it holds.
    const wanted = changed.filter((id) => this.#load || this.byId.has(id))
    try {
      await this.#readByIds(wanted)
    } catch (error) {
      for (const id of changed) this.#changedIds.add(id)
      throw error
    }
  }

  async #readByIds(ids: readonly R['id'][]) {
    const isOwned = this.captureOwnership()
    for (const part of chunks(ids, idsPerRead)) {
      if (!isOwned()) return
      const rows = await this.#read(part)
      if (isOwned()) this.#replace(part, rows)
    }
  }

  #replace(ids: readonly R['id'][], rows: readonly R[]) {
    const found = new Set(rows.map((row) => row.id))
    runInAction(() => {
      for (const id of ids) if (!found.has(id)) this.byId.delete(id)
      for (const row of rows) this.index(row)
    })
  }
}
