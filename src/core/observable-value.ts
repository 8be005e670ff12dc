import { SimpleEmitter } from './simple-emitter'

/** Holds a value and tells its listeners each new one. For what isn't shown on a screen; there MobX does it. */
export class ObservableValue<Value> {
  readonly #changes = new SimpleEmitter<Value>()
  #value: Value

  constructor(initial: Value) {
    this.#value = initial
  }

  get value() {
    return this.#value
  }

  get listenerCount() {
    return this.#changes.listenerCount
  }

  /** With `failed`, as with `SimpleEmitter`, a listener's failure doesn't keep the next from hearing. */
  emit(value: Value, failed?: (error: unknown) => void) {
    this.#value = value
    this.#changes.emit(value, failed)
  }

  /** The listener hears the current value at once, unless it wants none. Answers a function that ends the subscription. */
  subscribe(listener: (value: Value) => void, { emitCurrent = true } = {}): () => void {
    const remove = this.#changes.subscribe(listener)
    try {
      if (emitCurrent) listener(this.#value)
    } catch (error) {
      remove()
      throw error
    }
    return remove
  }
}
