import { type Clock, systemClock } from '../core/clock'

export interface Repetition {
  /** In milliseconds, as the next one. */
  readonly duration: number
  /** Each wait is longer or shorter by at most this much, so that riders who started together don't send together. */
  readonly jitter?: number
  readonly invokeImmediatelyOnChange?: boolean
}

/** Passes on the newest value again and again, whether or not it has changed. */
export class RepeatingInvocation<Value> {
  #value: Value | undefined
  #stop: (() => void) | undefined

  constructor(
    private readonly invoke: (value: Value | undefined) => void,
    private readonly options: Repetition,
    private readonly clock: Clock = systemClock,
  ) {}

  get value(): Value | undefined {
    return this.#value
  }

  /** The first one starts the repetition. */
  setValue(value: Value | undefined) {
    this.#value = value
    if (this.options.invokeImmediatelyOnChange) this.invoke(value)
    if (!this.#stop) this.#wait()
  }

  /** Until the next value. */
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
