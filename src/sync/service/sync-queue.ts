import { CancellationError, type CancellationToken, CancellationTokenSource } from '../../api/http/cancellation'
import { SyncPriority } from '../requests'

export interface SyncJob {
  /** Jobs with the same key that are waiting are run only once. */
  readonly key: string
  readonly priority: SyncPriority
  run(cancelToken: CancellationToken): Promise<boolean>
}

/** Runs one job at a time: the most urgent first, and equally urgent ones in the order in which they were added. */
export class SyncQueue {
  /** Waiting jobs, in the order in which they were added. */
  #waiting: QueuedJob[] = []
  /** Jobs that haven't ended. Two while a ride upload interrupts a long job. */
  readonly #running = new Map<QueuedJob, Promise<void>>()
  #isPaused = false
  #isClosing = false

  /** Resolves with the job's result. Rejects with a `CancellationError` when the job is dropped. */
  add(job: SyncJob): Promise<boolean> {
    const equal = this.#waiting.find(({ key, priority }) => key === job.key && priority <= job.priority)
    if (equal) return equal.result
    const queued = new QueuedJob(job)
    if (this.#isClosing && !isRide(queued)) queued.drop(closing)
    else this.#waiting.push(queued)
    this.#next()
    return queued.result
  }

  /** Cancels running jobs, and resolves when all have ended. They start again after `resume`. */
  async pause(reason: string): Promise<void> {
    this.#isPaused = true
    for (const job of this.#running.keys()) job.interrupt(reason)
    await this.#ended()
  }

  resume() {
    this.#isPaused = false
    this.#next()
  }

  /** Runs waiting uploads of rides. Long jobs await this between their steps. */
  async letRidesPass(): Promise<void> {
    for (let ride = this.#take(isRide); ride; ride = this.#take(isRide)) await this.#run(ride)
  }

  /** Cancels and removes all jobs, including running ones. */
  drop(reason: string) {
    this.#drop(reason, () => true)
  }

  /** Cancels and removes all jobs except uploads of rides. */
  dropAllButRides(reason: string) {
    this.#drop(reason, (job) => !isRide(job))
  }

  /** Prepares the end of the application: resolves when all rides are sent and nothing else runs. */
  async close(): Promise<void> {
    this.#isClosing = true
    this.dropAllButRides(closing)
    this.resume()
    while (this.#running.size > 0) await this.#ended()
  }

  #drop(reason: string, isConcerned: (job: QueuedJob) => boolean) {
    for (const job of [...this.#waiting, ...this.#running.keys()]) if (isConcerned(job)) job.drop(reason)
    this.#waiting = this.#waiting.filter((job) => !isConcerned(job))
  }

  #next() {
    if (this.#running.size > 0) return
    const job = this.#take(() => true)
    if (job) void this.#run(job)
  }

  #take(isWanted: (job: QueuedJob) => boolean): QueuedJob | undefined {
    if (this.#isPaused) return undefined
    const [first] = this.#waiting.filter(isWanted).sort((one, other) => one.priority - other.priority)
    this.#waiting = this.#waiting.filter((job) => job !== first)
    return first
  }

  async #run(job: QueuedJob) {
    const ended = job.run().then((runsAgain) => {
      this.#running.delete(job)
      if (runsAgain) this.#waiting.unshift(job)
    })
    this.#running.set(job, ended)
    await ended
    this.#next()
  }

  async #ended() {
    await Promise.all(this.#running.values())
  }
}

const closing = 'The application ends'
const isRide = ({ priority }: QueuedJob) => priority === SyncPriority.RideUpload

class QueuedJob {
  readonly key: string
  readonly priority: SyncPriority
  readonly result: Promise<boolean>
  readonly #work: SyncJob['run']
  #settle!: { resolve(result: boolean): void; reject(error: unknown): void }
  #cancellation?: CancellationTokenSource
  #isInterrupted = false
  #isDropped = false

  constructor({ key, priority, run }: SyncJob) {
    this.key = key
    this.priority = priority
    this.#work = run
    this.result = new Promise((resolve, reject) => {
      this.#settle = { resolve, reject }
    })
  }

  /** Answers whether the job has to run again. */
  async run(): Promise<boolean> {
    this.#cancellation = new CancellationTokenSource()
    this.#isInterrupted = false
    try {
      this.#settle.resolve(await this.#work(this.#cancellation.token))
    } catch (error) {
      if (this.#isInterrupted && !this.#isDropped) return true
      this.#settle.reject(error)
    }
    return false
  }

  /** Cancels the current run. The job runs again later. */
  interrupt(reason: string) {
    this.#isInterrupted = true
    this.#cancellation?.cancel(reason)
  }

  /** Cancels the job for good. Its callers are told at once. */
  drop(reason: string) {
    this.#isDropped = true
    this.#cancellation?.cancel(reason)
    this.#settle.reject(new CancellationError(reason))
  }
}
