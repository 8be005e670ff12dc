/** The time, handed to whatever asks for it or waits, so that its tests neither sleep nor guess. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number
  /** Answers a function that calls the work off. */
  after(milliseconds: number, work: () => void): () => void
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(milliseconds, work) {
    const timer = setTimeout(work, milliseconds)
    return () => clearTimeout(timer)
  },
}

/** Does it complete, or fail, in time? What is waited for goes on in either case. */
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

/** Stands still until it's told. */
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

  /** Runs what falls due, in the order of time, also what that work adds. */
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
