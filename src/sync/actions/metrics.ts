import { SimpleEmitter } from '../../core/simple-emitter'

export interface CallMetric {
  /** Name of the called method. */
  action: string
  /** Duration in milliseconds. */
  duration: number
}

/** A service that reports how long each call of its methods takes. */
export type Timed<T> = T & {
  /** Calls `listener` with the duration of each call. Returns a function that removes it. */
  addMetricsListener(listener: (metric: CallMetric) => void): () => void
}

/** Wraps a service so that it reports the duration of each successful call. A call that begins during another one counts as part of it. */
export function withCallMetrics<T extends object>(service: T): Timed<T> {
  const calls = new SimpleEmitter<CallMetric>()
  let isTiming = false
  const timed = (action: string, call: () => unknown) => {
    if (isTiming) return call()
    isTiming = true
    const start = performance.now()
    const tell = <R>(result: R) => {
      isTiming = false
      calls.emit({ action, duration: performance.now() - start })
      return result
    }
    const fail = (error: unknown) => {
      isTiming = false
      throw error
    }
    try {
      const result = call()
      return result instanceof Promise ? result.then(tell, fail) : tell(result)
    } catch (error) {
      return fail(error)
    }
  }
  return new Proxy(service, {
    get(target, name) {
      if (name === 'addMetricsListener') return (listener: (metric: CallMetric) => void) => calls.subscribe(listener)
      const value = Reflect.get(target, name, target)
      // Methods run on the service itself, not on the proxy around it, as the proxy lacks the private fields.
      return typeof value === 'function' ? (...args: unknown[]) => timed(String(name), () => value.apply(target, args)) : value
    },
  }) as Timed<T>
}

/** Adds up how long one unit of sync work spends in calls to a service, and counts the calls by method. */
export class MetricsAccumulator {
  duration = 0
  readonly #counts = new Map<string, number>()

  /** Starts to measure the calls to a service. Returns a function that stops it. */
  gatherMetrics(service: Timed<object>, isCounting = true): () => void {
    return service.addMetricsListener(({ action, duration }) => {
      this.duration += duration
      if (isCounting) this.#counts.set(action, (this.#counts.get(action) ?? 0) + 1)
    })
  }

  /** Names of the methods that were called, with the number of calls: "get|post(3)". */
  get actions(): string {
    return [...this.#counts].map(([action, count]) => (count > 1 ? `${action}(${count})` : action)).join('|')
  }
}
