import { describeError } from '../core/logging/errors'
import type { Id } from './changes'

interface Store<K extends Id, T> {
  readonly entities: ReadonlyMap<K, T>
  get(id: K): Promise<T | null>
}

const pendingLazyLoads = new WeakMap<Store<any, any>, Set<Id>>()

/**
 * What the store holds under the id. If it holds nothing yet, the answer is null and the store starts to load it: who
 * reads this in a derived value sees the entity once it's there. An id that failed to load isn't tried again.
 */
export function lazyEntity<K extends Id, T>(service: Store<K, T> | null | undefined, id: K | null): T | null {
  if (!service || id === null) return null
  const held = service.entities.get(id)
  if (held) return held

  const pending = pendingLazyLoads.get(service) ?? new Set()
  pendingLazyLoads.set(service, pending)
  if (!pending.has(id)) {
    pending.add(id)
    service.get(id).then(
      () => pending.delete(id),
      (error) =>
        console.warn(`Unhandled Rejection in lazyEntity for service call to .get with id: ${id}. Reason given: ${describeError(error)}.`),
    )
  }
  return null
}
