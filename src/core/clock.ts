/** Tells the time and runs timers. Classes get a clock through their constructor, so that tests control the time instead of waiting. */
export interface Clock {
  /** The present time in milliseconds since 1970. */
  now(): number
  /** Runs `work` after this number of milliseconds. Returns a function that cancels it. */
  after(milliseconds: number, work: () => void): () => void
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(milliseconds, work) {
    const timer = setTimeout(work, milliseconds)
    return () => clearTimeout(timer)
  },
}

/** Resolves to true if the promise succeeds or fails within this time, and to false if not. The awaited work isn't cancelled. */
export function awaitWithTimeout(completion: Promise<unknown>, milliseconds: number, clock: Clock = systemClock): Promise<boolean> {
  return new Promise((resolve) => {
    const stop = clock.after(milliseconds, () => resolve(false))
    const settled = () => {
      stop()
      resolve(true)
    }
    completion.then(settled, settled)
  })
}

/** A clock for tests. Its time changes only when `pass` is called. */
export class TestClock implements Clock {
  #time: number
  readonly #waiting = new Set<{ at: number; work: () => void }>()

  constructor(start = 0) {
    this.#time = start
  }

  get waiting() {
    return this.#waiting.size
  }

  now() {
    return this.#time
  }

  after(milliseconds: number, work: () => void) {
    const timer = { at: this.#time + milliseconds, work }
    this.#waiting.add(timer)
    return () => void this.#waiting.delete(timer)
  }

  /** Moves the clock forward and runs all timers that fall due in order, including timers that are added meanwhile. */
  pass(milliseconds: number) {
    const end = this.#time + milliseconds
    for (;;) {
      const [next] = [...this.#waiting].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)
      if (!next) break
      this.#time = Math.max(this.#time, next.at)
      this.#waiting.delete(next)
      next.work()
    }
    this.#time = end
  }
}
