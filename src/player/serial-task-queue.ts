import { awaitWithTimeout, type Clock, systemClock } from '../core/clock'

export class SerialTaskTimeoutError extends Error {
  override name = 'SerialTaskTimeoutError'

  constructor(milliseconds: number) {
    super(`Task exceeded the ${milliseconds} ms timeout and was abandoned by SerialTaskQueue.`)
  }
}

export interface SerialTaskQueueOptions {
  /** The next task doesn't wait longer for one. Nothing can stop that: it goes on beside the others. */
  timeoutMs?: number
  onError?(error: unknown): void
}

/** Runs one task after another, in the order in which they came, so that those who queue them needn't wait. */
export class SerialTaskQueue {
  readonly #tasks: (() => unknown)[] = []
  readonly #idle: (() => void)[] = []
  readonly #flushing = new Set<(how: 'flushed' | 'disposed') => void>()
  #isRunning = false
  #isDisposed = false

  constructor(
    private readonly options: SerialTaskQueueOptions = {},
    private readonly clock: Clock = systemClock,
  ) {}

  enqueue(task: () => unknown) {
    if (this.#isDisposed) return
    this.#tasks.push(task)
    if (!this.#isRunning) void this.#run()
  }

  /** Completes when nothing runs or waits any more. */
  async idle(): Promise<void> {
    if (this.#isRunning) await new Promise<void>((resolve) => this.#idle.push(resolve))
  }

  /** Completes with "flushed" when all that was queued before has ended. */
  flushed(): Promise<'flushed' | 'disposed'> {
    return new Promise((resolve) => {
      if (this.#isDisposed) return resolve('disposed')
      this.#flushing.add(resolve)
      this.enqueue(() => {
        this.#flushing.delete(resolve)
        resolve('flushed')
      })
    })
  }

  /** Drops what waits. A task that runs goes on. */
  dispose() {
    this.#isDisposed = true
    this.#tasks.length = 0
    for (const resolve of this.#flushing) resolve('disposed')
    this.#flushing.clear()
  }

  async #run() {
    this.#isRunning = true
    for (let task = this.#tasks.shift(); task; task = this.#tasks.shift()) {
      try {
        await this.#complete(task)
      } catch (error) {
        this.#report(error)
      }
    }
    this.#isRunning = false
    for (const resolve of this.#idle.splice(0)) resolve()
  }

  async #complete(task: () => unknown) {
    const completion = (async () => task())()
    const { timeoutMs } = this.options
    if (timeoutMs !== undefined && !(await awaitWithTimeout(completion, timeoutMs, this.clock))) throw new SerialTaskTimeoutError(timeoutMs)
    await completion
  }

  #report(error: unknown) {
    if (this.#isDisposed) return
    try {
      this.options.onError?.(error)
    } catch {
      // The tasks after it have nothing to do with that.
    }
  }
}
