import { awaitWithTimeout, type Clock, systemClock } from '../../core/clock'

export const delay = (milliseconds: number, clock: Clock = systemClock): Promise<void> =>
  new Promise((resolve) => clock.after(milliseconds, resolve))

/**
 * Runs the action again and again, each time an interval after it has ended, give or take the jitter. Ends when the action
 * fails, or by the function that it answers.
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

/** A call that hangs holds up the next one of its key no longer than this. */
const longestTurn = 15_000
const latestByKey = new Map<string, Promise<unknown>>()

/** Work of one key runs in the order of the calls, one after the other. Keys are the process's: name a file by its path. */
export async function runSerializedByKey<T>(key: string, work: () => Promise<T>, clock: Clock = systemClock): Promise<T> {
  const previous = latestByKey.get(key)
  const turn = previous ? awaitWithTimeout(previous, longestTurn, clock).then(work) : work()
  latestByKey.set(key, turn)
  try {
    return await turn
  } finally {
    if (latestByKey.get(key) === turn) latestByKey.delete(key)
  }
}

/** Runs the operation at the first call, and every caller gets that result. After a failure the next call tries again. */
export function memoizeAsync<T>(operation: () => Promise<T>): () => Promise<T> {
  let result: Promise<T> | undefined
  return () =>
    (result ??= operation().catch((error) => {
      result = undefined
      throw error
    }))
}
