/** Calls of one turn become one: `work` gets the keys of all of them, and every caller its result. */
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
