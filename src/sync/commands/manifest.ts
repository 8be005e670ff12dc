import type { Id, Stub } from '../../api/endpoints/sync-endpoint'
import { millisecondsOf } from '../../domain/web-records/fields'

/** What a run has to do with the rows of a table. */
export interface SyncManifest {
  /** To be copied from the reference rows that came with the application. */
  embedded: Id[]
  inbound: Changes
  outbound: Changes
}

interface Changes {
  /** To be fetched, or sent. */
  items: Id[]
  /** To be deleted here, or at the web service. */
  deletions: Id[]
}

export interface LocalRow {
  id: Id
  /** In milliseconds. */
  updated: number
  /**
   * "ignored" rows take no part, and neither does what the service has under their ids. "changed" ones are sent, whatever
   * the service has, and "deleted" ones are deleted there.
   */
  state: 'current' | 'changed' | 'deleted' | 'ignored'
}

/** Compares the rows here with those of the web service. Times count to the second, as they are stored. */
export function compare(rows: readonly LocalRow[], stubs: readonly Stub[], embedded: ReadonlyMap<Id, number> = new Map()): SyncManifest {
  const local = new Map(rows.map((row) => [row.id, row]))
  const listed = new Set(stubs.map(({ id }) => id))
  const wanted = stubs.filter(({ id, updated }) => {
    const row = local.get(id)
    // Asked this way round, a row without a readable time comes again.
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

/** For a single row. */
export const manifestFor = (id: Id, change: 'fetch' | 'send' | 'delete'): SyncManifest => ({
  embedded: [],
  inbound: { items: change === 'fetch' ? [id] : [], deletions: [] },
  outbound: { items: change === 'send' ? [id] : [], deletions: change === 'delete' ? [id] : [] },
})

const second = (milliseconds: number) => Math.floor(milliseconds / 1000)

/** Each once, in the order of their texts. */
const sorted = (rows: readonly { id: Id }[]): Id[] =>
  [...new Set(rows.map(({ id }) => id))].sort((a, b) => (String(a) < String(b) ? -1 : 1))
