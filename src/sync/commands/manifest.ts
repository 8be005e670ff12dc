import type { Id, Stub } from '../../api/endpoints/sync-endpoint'
import { millisecondsOf } from '../../domain/web-records/fields'

/** Rows of a table that a run has to copy, fetch, send or delete. */
export interface SyncManifest {
  /** Ids of rows to copy from the reference rows that came with the application. */
  embedded: Id[]
  inbound: Changes
  outbound: Changes
}

interface Changes {
  /** Ids of rows to fetch (inbound) or to send (outbound). */
  items: Id[]
  /** Ids of rows to delete here (inbound) or at the web service (outbound). */
  deletions: Id[]
}

export interface LocalRow {
  id: Id
  /** Time of the last change, in milliseconds since 1970. */
  updated: number
  /**
   * "changed" rows are sent, whatever the web service has, and "deleted" rows are deleted there. "ignored" rows aren't synchronised, and
   * neither are records with their ids.
   */
  state: 'current' | 'changed' | 'deleted' | 'ignored'
}

/** Compares the rows of this computer with those of the web service. Times are compared in whole seconds, as they are stored. */
export function compare(rows: readonly LocalRow[], stubs: readonly Stub[], embedded: ReadonlyMap<Id, number> = new Map()): SyncManifest {
  const local = new Map(rows.map((row) => [row.id, row]))
  const listed = new Set(stubs.map(({ id }) => id))
  const wanted = stubs.filter(({ id, updated }) => {
    const row = local.get(id)
    // The comparison is false for a row without a readable time, so that row is fetched again.
    const isCurrent = row && second(row.updated) >= second(millisecondsOf(updated))
    return !row || (row.state === 'current' && !isCurrent)
  })
  const isShipped = ({ id, updated }: Stub) => second(embedded.get(id) ?? Number.NEGATIVE_INFINITY) >= second(millisecondsOf(updated))
  const idsOf = (state: LocalRow['state']) => sorted(rows.filter((row) => row.state === state))
  return {
    embedded: sorted(wanted.filter(isShipped)),
    inbound: {
      items: sorted(wanted.filter((stub) => !isShipped(stub))),
      deletions: idsOf('current').filter((id) => !listed.has(id)),
    },
    outbound: { items: idsOf('changed'), deletions: idsOf('deleted') },
  }
}

/** Manifest for a single row. */
export const manifestFor = (id: Id, change: 'fetch' | 'send' | 'delete'): SyncManifest => ({
  embedded: [],
  inbound: { items: change === 'fetch' ? [id] : [], deletions: [] },
  outbound: { items: change === 'send' ? [id] : [], deletions: change === 'delete' ? [id] : [] },
})

const second = (milliseconds: number) => Math.floor(milliseconds / 1000)

/** Ids without duplicates, in alphabetical order. */
const sorted = (rows: readonly { id: Id }[]): Id[] =>
  [...new Set(rows.map(({ id }) => id))].sort((a, b) => (String(a) < String(b) ? -1 : 1))
