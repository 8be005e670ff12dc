import type { Machine } from './machine'

const channel = 'store'

/**
 * A document's copy of the store. It comes with the start answers; changes go through the main process, which
 * passes them on to every document in one order.
 */
export function storeOf(machine: Pick<Machine, 'document' | 'atStart' | 'send' | 'on'>): Machine['store'] {
  const entries = new Map<string, string>(Object.entries(machine.atStart[channel]))
  // Our own changes that the main process hasn't passed on yet. They come after all that reaches us until then.
  const underway = new Map<string, number>()
  machine.on(channel, (from: number, key: string, value?: string) => {
    const ours = underway.get(key)
    if (!ours) change(entries, key, value)
    else if (from === machine.document) underway.set(key, ours - 1)
  })
  return {
    get: (key) => entries.get(key),
    set(key, value) {
      change(entries, key, value)
      underway.set(key, (underway.get(key) ?? 0) + 1)
      machine.send(channel, key, value)
    },
  }
}

function change(entries: Map<string, string>, key: string, value?: string) {
  if (value === undefined) entries.delete(key)
  else entries.set(key, value)
}
