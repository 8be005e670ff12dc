import type { Id, Stub } from '../../api/endpoints/sync-endpoint'
import { millisecondsOf } from '../../domain/web-records/fields'

/** Ids of the rows of a table that a sync job has to copy, fetch, send or delete. */
export interface SyncManifest {
  /** Ids of rows to copy from the database that comes with the application. */
  embedded: Id[]
  inbound: Changes
  outbound: Changes
}

interface Changes {
  /** Ids of rows to fetch from the web service (inbound) or to send to it (outbound). */
  items: Id[]
  /** Ids of rows to delete on this computer (inbound) or at the web service (outbound). */
  deletions: Id[]
}

export interface LocalRow {
  id: Id
  /** When the row was last changed, in milliseconds since 1970. */
  updated: number
  /**
   * What to do with a row of this computer. "changed": send it, whatever the web service has. "deleted": delete it there, too. "ignored":
   * don't synchronise it, nor the web service's record with its id.
   */
  state: 'current' | 'changed' | 'deleted' | 'ignored'
}

/**
 * Compares the rows of this computer with those of the web service, to find out which must be fetched, sent or deleted. Times are compared
 * in whole seconds, as they are stored.
 */
export function compare(rows: readonly LocalRow[], stubs: readonly Stub[], embedded: ReadonlyMap<Id, number> = new Map()): SyncManifest {
  const local = new Map(rows.map((row) => [row.id, row]))
  const listed = new Set(stubs.map(({ id }) => id))
  const wanted = stubs.filter(({ id, updated }) => {
    const row = local.get(id)
    // If the row's time can't be read, this comparison is false, so the row is fetched again.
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
