import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { SimpleEmitter } from '../core/simple-emitter'
import { activity, cyclingActivity, runningActivity } from './tables/activities'
import { workoutRecord } from './tables/rides'

export type Id = number | string

/** What it answers is awaited only to report its failure. */
export type ChangeListener = (ids: Id[]) => unknown

type Event = 'saved' | 'deleted'
const typeOf = { saved: MessageType.EntitiesSaved, deleted: MessageType.EntitiesDeleted } as const

/** Triggers of the database write to these tables whenever a ride is saved or deleted. */
const copiesOfRides = [activity, cyclingActivity, runningActivity].map((table) => table.tableName)

/**
 * Tells every process which rows of a table were saved or deleted, this one included. The notices carry ids only: who
 * needs the rows reads them.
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

  /** Answers a function that removes the listener. */
  addEntitiesSavedListener(tableName: string, listener: ChangeListener): () => void {
    return this.#listen('saved', tableName, listener)
  }

  /** Answers a function that removes the listener. */
  addEntitiesDeletedListener(tableName: string, listener: ChangeListener): () => void {
    return this.#listen('deleted', tableName, listener)
  }

  /** This process's listeners have been called when it completes. `source` is the writer's own name for itself. */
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

  /** The rows are written, so a failing subscriber is no failure of the writer. */
  async #publish(event: Event, name: string, ids: Id[], source?: string) {
    if (!ids.length) return
    try {
      await this.bus.publish({ type: typeOf[event], name, ids, source })
    } catch (error) {
      this.reportError(error, { entityName: name, event })
    }
  }
}
