import type { Machine } from './machine'

/** The channel of the store. It carries all entries when a document starts, then each change, to and from the main process. */
export const storeChannel = 'store'

/**
 * A document's copy of the store. Every change goes to the main process, which sends all changes to all documents in
 * the same order. So all copies end up equal.
 */
export function storeOf(machine: Pick<Machine, 'document' | 'atStart' | 'send' | 'on'>): Machine['store'] {
  const entries = new Map<string, string>(Object.entries(machine.atStart[storeChannel]))
  // Per key, the number of this document's changes that the main process hasn't sent back yet. Until it has, changes
  // by other documents are older and ignored.
  const underway = new Map<string, number>()
  machine.on(storeChannel, (from: number, key: string, value?: string) => {
    const ours = underway.get(key) ?? 0
    if (ours === 0) changeEntry(entries, key, value)
    else if (from === machine.document) underway.set(key, ours - 1)
  })
  return {
    get: (key) => entries.get(key),
    set(key, value) {
      changeEntry(entries, key, value)
      underway.set(key, (underway.get(key) ?? 0) + 1)
      machine.send(storeChannel, key, value)
    },
  }
}

/** Sets an entry, or removes it when `value` is `undefined`. */
export function changeEntry(entries: Map<string, string>, key: string, value?: string) {
  if (value === undefined) entries.delete(key)
  else entries.set(key, value)
}
