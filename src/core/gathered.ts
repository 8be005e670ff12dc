/**
 * Returns a function that collects the keys of all its calls in the same event-loop turn. `work` then runs once with all these keys, and
 * every caller gets its result.
 */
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
