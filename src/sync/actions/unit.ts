import { makeObservable, observable, runInAction } from 'mobx'
import type { CancellationToken } from '../../api/http/cancellation'
import { describeError } from '../../core/logging/errors'
import { type TaggedLogger, TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import { MetricsAccumulator } from './metrics'
import type { RunContext } from './run'

/**
 * Base of every unit of sync work, such as synchronising a table or uploading files. Each run makes a new object, which checks its cancel
 * token before each request and each write, and passes it on to the requests.
 */
export abstract class SyncContext {
  /** Whether the unit found something to change, here or at the web service. */
  isProductive = false
  /** Time spent in pauses that spare the computer's power, in milliseconds. */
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

  /** Name of the unit in the log. */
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
