import { type Clock, systemClock } from '../core/clock'

export interface RepetitionOptions {
  /** Interval in milliseconds. */
  readonly duration: number
  /** Largest random deviation from the interval in milliseconds, so that riders who started together don't send at the same time. */
  readonly jitter?: number
  readonly invokeImmediatelyOnChange?: boolean
}

/** Calls `invoke` with the latest value at regular intervals, even if the value hasn't changed. */
export class RepeatingInvocation<Value> {
  #value: Value | undefined
  #stop: (() => void) | undefined

  constructor(
    private readonly invoke: (value: Value | undefined) => void,
    private readonly options: RepetitionOptions,
    private readonly clock: Clock = systemClock,
  ) {}

  get value(): Value | undefined {
    return this.#value
  }

  /** Sets the value that `invoke` is called with. The first call of this method starts the repetition. */
  setValue(value: Value | undefined) {
    this.#value = value
    if (this.options.invokeImmediatelyOnChange) this.invoke(value)
    if (!this.#stop) this.#wait()
  }

  /** Stops calling `invoke` until the next `setValue`. */
  dispose() {
    this.#stop?.()
    this.#stop = undefined
  }

  #wait() {
    const { duration, jitter = 0 } = this.options
    this.#stop = this.clock.after(duration + jitter * (2 * Math.random() - 1), () => {
      this.#wait()
      this.invoke(this.#value)
    })
  }
}
