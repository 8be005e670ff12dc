import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'

export const delay = (milliseconds: number, clock: Clock = systemClock): Promise<void> =>
  new Promise((resolve) => clock.after(milliseconds, resolve))

/**
 * Repeats the action, each time after a pause of `interval` with a random deviation. Ends when the action fails, or when the returned
 * function is called.
 */
export function startJitteredTimer(
  action: () => unknown,
  interval: number,
  jitter = 0,
  { clock = systemClock, random = Math.random }: { clock?: Clock; random?: () => number } = {},
): () => void {
  let isStopped = false
  let cancel: () => void
  const schedule = () => {
    if (!isStopped) cancel = clock.after(interval + jitter * (2 * random() - 1), run)
  }
  const run = async () => {
    await action()
    schedule()
  }
  schedule()
  return () => {
    isStopped = true
    cancel()
  }
}

/** Resolves, for each key, once the turn of its latest call is over. */
const turns = new Map<string, Promise<unknown>>()

/**
 * Runs calls with the same key one after the other, in their order. Keys are shared by the whole process, so use the full path
 * for a file. A call that is still running after `longestTurn` milliseconds no longer holds up the next one.
 */
export async function runSerializedByKey<T>(
  key: string,
  work: () => Promise<T>,
  { clock = systemClock, longestTurn = 15_000 }: { clock?: Clock; longestTurn?: number } = {},
): Promise<T> {
  const previous = turns.get(key)
  const result = previous ? previous.then(work) : work()
  const limited = () => awaitWithTimeout(result, longestTurn, clock)
  const turn = previous ? previous.then(limited) : limited()
  turns.set(key, turn)
  try {
    return await result
  } finally {
    if (turns.get(key) === turn) turns.delete(key)
  }
}

/**
 * Returns a function that runs the operation on its first call and shares the result with all later callers. After a failure the next call
 * tries again.
 */
export function memoizeAsync<T>(operation: () => Promise<T>): () => Promise<T> {
  let result: Promise<T> | undefined
  return () =>
    (result ??= operation().catch((error) => {
      result = undefined
      throw error
    }))
}
