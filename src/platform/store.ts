import type { Machine } from './machine'

/** Carries the entries at a document's start, then every change both ways. */
export const storeChannel = 'store'

/**
 * A document's copy of the store. All changes go through the main process, which passes them on to every document
 * in one order, so that all copies end alike.
 */
export function storeOf(machine: Pick<Machine, 'document' | 'atStart' | 'send' | 'on'>): Machine['store'] {
  const entries = new Map<string, string>(Object.entries(machine.atStart[storeChannel]))
  // Counts our own changes that haven't come back. Whatever else comes before them is older.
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

/** No value removes the entry. */
export function changeEntry(entries: Map<string, string>, key: string, value?: string) {
  if (value === undefined) entries.delete(key)
  else entries.set(key, value)
}
