import { awaitWithTimeout, type Clock, systemClock } from '../core/clock'

export class SerialTaskTimeoutError extends Error {
  override name = 'SerialTaskTimeoutError'

  constructor(milliseconds: number) {
    super(`Task exceeded the ${milliseconds} ms timeout and was abandoned by SerialTaskQueue.`)
  }
}

export interface SerialTaskQueueOptions {
  /** Milliseconds after which the next task starts even if the one before it is still running. The late task isn't cancelled. */
  timeoutMs?: number
  onError?(error: unknown): void
}

/** Runs tasks one after the other in the order in which they were added. Callers needn't wait for them. */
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

  /** Resolves when no task is running or waiting. */
  async idle(): Promise<void> {
    if (this.#isRunning) await new Promise<void>((resolve) => this.#idle.push(resolve))
  }

  /** Resolves to "flushed" when all tasks that were added before this call have ended. */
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

  /** Drops the tasks that haven't started. A running task isn't cancelled. */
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
      // If the function that handles errors throws itself, the following tasks must still run.
    }
  }
}
