import { CancellationError, type CancellationToken, CancellationTokenSource } from '../../api/http/cancellation'
import { SyncPriority } from '../requests'

export interface SyncJob {
  /** Of several that wait under the same key, one runs for all. */
  readonly key: string
  readonly priority: SyncPriority
  run(cancelToken: CancellationToken): Promise<boolean>
}

/** Runs one job at a time: the most urgent, and of equal ones that which came first. */
export class SyncQueue {
  /** In the order of their coming. */
  #waiting: QueuedJob[] = []
  /** Until each has ended. There are two at a checkpoint, where a ride goes in between. */
  readonly #running = new Map<QueuedJob, Promise<void>>()
  #isPaused = false
  #isClosing = false

  /** Completes with what the job answers. Fails with a `CancellationError` when the job is dropped. */
  add(job: SyncJob): Promise<boolean> {
    const equal = this.#waiting.find(({ key, priority }) => key === job.key && priority <= job.priority)
    if (equal) return equal.result
    const queued = new QueuedJob(job)
    if (this.#isClosing && !isRide(queued)) queued.drop(closing)
    else this.#waiting.push(queued)
    this.#next()
    return queued.result
  }

  /** Calls off what runs, and completes when nothing does any more. It begins anew after `resume`. */
  async pause(reason: string): Promise<void> {
    this.#isPaused = true
    for (const job of this.#running.keys()) job.interrupt(reason)
    await this.#ended()
  }

  resume() {
    this.#isPaused = false
    this.#next()
  }

  /** To be awaited between the steps of a long job. */
  async letRidesPass(): Promise<void> {
    for (let ride = this.#take(isRide); ride; ride = this.#take(isRide)) await this.#run(ride)
  }

  /** Forgets every job, also those that run. */
  drop(reason: string) {
    this.#drop(reason, () => true)
  }

  /** The same, but rides stay. */
  dropAllButRides(reason: string) {
    this.#drop(reason, (job) => !isRide(job))
  }

  /** Before the application ends: completes when the rides are sent and nothing else runs. */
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

  /** Answers whether it has to run again. */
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

  /** Ends the present run. */
  interrupt(reason: string) {
    this.#isInterrupted = true
    this.#cancellation?.cancel(reason)
  }

  /** Whoever waits for it is told at once, and it never runs again. */
  drop(reason: string) {
    this.#isDropped = true
    this.#cancellation?.cancel(reason)
    this.#settle.reject(new CancellationError(reason))
  }
}
