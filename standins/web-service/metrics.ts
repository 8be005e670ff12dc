import { randomInt } from 'node:crypto'
import type { Row, Store } from './store'

/** Figures of an activity, such as its distance, as applications send them: a list of rows, or values by the number of their type. */
type SentMetrics = { type: number; value: number; parameters?: string }[] | Record<string, number> | null | undefined

/**
 * Stores figures of a planned or completed activity, such as its distance, and returns their rows. `owner` is the field with the activity's
 * id.
 */
export function saveMetrics(store: Store, collection: string, member: number, owner: Record<string, string>, sent: SentMetrics): Row[] {
  const [key, id] = Object.entries(owner)[0]!
  const stored = store.all(collection, member).filter((metric) => metric[key] === id)
  const metrics = Array.isArray(sent) ? sent : Object.entries(sent ?? {}).map(([type, value]) => ({ type: Number(type), value }))
  return metrics.map(({ type, value, ...rest }) => {
    const before = stored.find((metric) => metric.type === type)
    const metric = { parameters: '', created: store.time, ...before, ...rest, ...owner, type, value }
    return store.write(collection, member, { ...metric, id: before?.id ?? newNumber() })
  })
}

/** Random number as the id of a new row. No two members' rows may have the same one, as members of one computer share a database. */
export const newNumber = () => randomInt(2 ** 47)
