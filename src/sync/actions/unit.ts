import { makeObservable, observable, runInAction } from 'mobx'
import type { CancellationToken } from '../../api/http/cancellation'
import { describeError } from '../../core/logging/errors'
import { type TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import { MetricsAccumulator } from './metrics'
import type { RunContext } from './run'

/**
 * Base of every step of a sync job, such as synchronising a table or uploading files. Each run makes a new object. It checks before each
 * request and each write whether the job was cancelled.
 */
export abstract class SyncContext {
  /** Whether this step has found something to change, here or at the web service. */
  isProductive = false
  /** Milliseconds that this step has paused to spare the computer's power. */
  waitTime = 0
  readonly httpMetrics = new MetricsAccumulator()
  readonly fileSystemMetrics = new MetricsAccumulator()
  readonly databaseMetrics = new MetricsAccumulator()
  readonly throttleMetrics = new MetricsAccumulator()
  readonly #logger: TaggedLogger

  constructor(
    readonly context: RunContext,
    tag?: string,
  ) {
    makeObservable(this, { isProductive: observable })
    this.#logger = context.container.get(TaggedLoggerFactory).makeTaggedLogger(tag ?? this.constructor.name)
  }

  /** Name of this step in the log. */
  get debugName(): string {
    return this.constructor.name
  }

  get member() {
    return this.context.member
  }

  abstract execute(cancelToken: CancellationToken): Promise<void>

  setIsProductive(isProductive: boolean) {
    runInAction(() => {
      this.isProductive = isProductive
    })
  }

  log(value: unknown) {
    this.#logger.logWithoutIndexing(`'${this.debugName}' ${describeError(value)}`)
  }

  logWithIndexing(value: unknown) {
    this.#logger.logWithIndexing(`'${this.debugName}' ${describeError(value)}`)
  }
}
