const every = 5000
/** A busy process is late too, but never this much. */
const late = 10_000

/**
 * Nothing tells us that the computer goes to sleep. When it has woken, the time since the last look is far longer than
 * it should be. Answers a function that ends the watch.
 */
export function watchSleep(woke: () => void): () => void {
  let last = Date.now()
  const timer = setInterval(() => {
    const now = Date.now()
    if (now - last > every + late) woke()
    last = now
  }, every)
  return () => clearInterval(timer)
}
