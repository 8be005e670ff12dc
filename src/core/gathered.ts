/** Joins all calls of the same event-loop turn: `work` runs once with all their keys, and every caller gets its result. */
export function gathered<K, T>(work: (keys: K[]) => Promise<T>): (key: K) => Promise<T> {
  let batch: { keys: Set<K>; result: Promise<T> } | undefined
  return (key) => {
    if (!batch) {
      const keys = new Set<K>()
      const result = Promise.resolve().then(() => {
        batch = undefined
        return work([...keys])
      })
      batch = { keys, result }
    }
    batch.keys.add(key)
    return batch.result
  }
}
