import { randomInt } from 'node:crypto'
import type { Row, Store } from './store'

/** One row for each kind of measure, or values by the number of their kind. */
type SentMetrics = { type: number; value: number; parameters?: string }[] | Record<string, number> | null | undefined

/** Stores measures of an activity, planned or done, and answers their rows. `owner` names the activity as the rows do. */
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

/** For rows that clients know by a number, which no other member's row may have: members share a computer's database. */
export const newNumber = () => randomInt(2 ** 47)
