import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { SimpleEmitter } from '../core/simple-emitter'
import { activity, cyclingActivity, runningActivity } from './tables/activities'
import { workoutRecord } from './tables/rides'

export type Id = number | string

/**
 * A function that is called with the ids of rows that were saved or deleted. If it returns a promise, that is only awaited to report its
 * failure.
 */
export type ChangeListener = (ids: Id[]) => unknown

type Event = 'saved' | 'deleted'
const typeOf = { saved: MessageType.EntitiesSaved, deleted: MessageType.EntitiesDeleted } as const

/** These tables contain copies of rides, which triggers of the database update whenever a ride is saved or deleted. */
const copiesOfRides = [activity, cyclingActivity, runningActivity].map((table) => table.tableName)

/**
 * Tells all processes, including this one, which rows of a table were saved or deleted. These notices contain only the rows' ids; listeners
 * read the rows if they need them.
 */
export class EntityChangeManager {
  readonly #listeners: Record<Event, Map<string, SimpleEmitter<Id[]>>> = { saved: new Map(), deleted: new Map() }

  constructor(
    private readonly bus: MessageBus,
    private readonly reportError: (error: unknown, context: Record<string, unknown>) => void,
  ) {
    bus.subscribe(typeOf.saved, ({ name, ids }) => this.#tell('saved', name, ids))
    bus.subscribe(typeOf.deleted, ({ name, ids }) => this.#tell('deleted', name, ids))
  }

  /** Calls the listener with the ids of saved rows of this table. Returns a function that removes the listener. */
  addEntitiesSavedListener(tableName: string, listener: ChangeListener): () => void {
    return this.#listen('saved', tableName, listener)
  }

  /** Calls the listener with the ids of deleted rows of this table. Returns a function that removes the listener. */
  addEntitiesDeletedListener(tableName: string, listener: ChangeListener): () => void {
    return this.#listen('deleted', tableName, listener)
  }

  /** Calls the listener when rows may have changed without a notice. Returns a function that removes the listener. */
  addNoticesLostListener(listener: () => void): () => void {
    return this.bus.subscribe(MessageType.EntityNoticesLost, listener)
  }

  /**
   * Tells all processes that these rows were saved. Resolves after the listeners of this process have been called. `source` identifies the
   * writer, so that it can recognise its own notices.
   */
  publishEntitiesSaved(tableName: string, entities: readonly { id: Id }[], source?: string): Promise<void> {
    return this.#publish(
      'saved',
      tableName,
      entities.map(({ id }) => id),
      source,
    )
  }

  publishEntitiesDeleted(tableName: string, ids: readonly Id[], source?: string): Promise<void> {
    return this.#publish('deleted', tableName, [...ids], source)
  }

  #tell(event: Event, name: string, ids: Id[]) {
    const tables = name === workoutRecord.tableName ? [name, ...copiesOfRides] : [name]
    for (const table of tables) this.#listeners[event].get(table)?.emit(ids)
  }

  #listen(event: Event, entityName: string, listener: ChangeListener) {
    const emitter = this.#listeners[event].get(entityName) ?? new SimpleEmitter()
    this.#listeners[event].set(entityName, emitter)
    return emitter.subscribe(async (ids) => {
      try {
        await listener(ids)
      } catch (error) {
        this.reportError(error, { entityName, event })
      }
    })
  }

  /** Tells all processes that rows were saved or deleted. Failures are reported, not thrown, because the rows are already written. */
  async #publish(event: Event, name: string, ids: Id[], source?: string) {
    if (!ids.length) return
    try {
      await this.bus.publish({ type: typeOf[event], name, ids, source })
    } catch (error) {
      this.reportError(error, { entityName: name, event })
    }
  }
}
