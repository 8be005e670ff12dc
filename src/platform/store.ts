import type { Machine } from './machine'

/**
 * Channel for the short texts that all processes share, such as the chosen theme. A new document gets all of them, and then each change.
 * Its own changes go to the main process.
 */
export const storeChannel = 'store'

/**
 * A document's copy of the short texts that all processes share. Each change goes to the main process, which sends all changes to all
 * documents in the same order. So all copies end up equal.
 */
export function storeOf(machine: Pick<Machine, 'document' | 'atStart' | 'send' | 'on'>): Machine['store'] {
  const entries = new Map<string, string>(Object.entries(machine.atStart[storeChannel]))
  // For each key, how many changes of this document the main process hasn't sent back yet. While there are any, changes by other documents
  // are older than them and are ignored.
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

/** Sets the text of a key, or removes the key if `value` is `undefined`. */
export function changeEntry(entries: Map<string, string>, key: string, value?: string) {
  if (value === undefined) entries.delete(key)
  else entries.set(key, value)
}
