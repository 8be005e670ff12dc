import type { DateTime } from 'luxon'
import type { Id } from '../../db/changes'
import type { Keyed } from '../../db/repository'
import type { DbSet } from '../../db/sets'

/** A row that the calendar shows as the member has changed it last, while the web service is still being asked for that. */
interface ShownRow {
  /** How many changes of the row the web service hasn't answered yet. */
  unanswered: number
  /** The row as the web service has it. It returns to this state if the service refuses the last change. */
  accepted: any
}

const shownRows = new WeakMap<DbSet, Map<Id, ShownRow>>()

/**
 * Shows a change on the calendar while the web service is still being asked for it. If the service can't be asked or refuses, the row
 * returns to the state that the service has, as no later sync would send the change. If the member has changed the row again by then, that
 * later change stays.
 */
export async function showFirst<R extends Keyed & { updated: DateTime }, T>(
  set: DbSet<R>,
  before: R,
  row: R,
  request: () => Promise<T>,
): Promise<T> {
  const rows = shownRows.get(set) ?? new Map<Id, ShownRow>()
  shownRows.set(set, rows)
  const shown = rows.get(row.id) ?? { unanswered: 0, accepted: before }
  rows.set(row.id, shown)
  shown.unanswered++
  try {
    // The changed row gets a time one second before that of the accepted one. If the application ends before the web service has answered,
    // the next sync replaces the row by the service's.
    await set.upsert({ ...row, updated: shown.accepted.updated.minus({ seconds: 1 }) })
    return await request()
  } catch (error) {
    if (shown.unanswered === 1) await set.upsert(shown.accepted)
    throw error
  } finally {
    shown.unanswered--
    if (!shown.unanswered) rows.delete(row.id)
  }
}

/** Stores rows as the web service has answered them, except those for which the calendar already shows a later change of the member. */
export async function storeAnswered<R extends Keyed>(set: DbSet<R>, answered: readonly Partial<R>[]): Promise<void> {
  const stored: Partial<R>[] = []
  for (const row of answered) {
    const shown = shownRows.get(set)?.get(row.id!)
    if (shown) shown.accepted = { ...shown.accepted, ...row }
    else stored.push(row)
  }
  await set.upsertBatch(stored)
}
