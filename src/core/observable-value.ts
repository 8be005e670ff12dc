import { SimpleEmitter } from './simple-emitter'

/** Holds a value and tells its listeners about each new one. For values that no screen shows; screens use MobX. */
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

  /**
   * Sets the value and calls all listeners. Errors of listeners are passed to `failed`, so that the next listeners are still called;
   * without `failed` they are thrown.
   */
  emit(value: Value, failed?: (error: unknown) => void) {
    this.#value = value
    this.#changes.emit(value, failed)
  }

  /**
   * Calls the listener with each new value and, unless `emitCurrent` is false, now with the present one. Returns a function that ends these
   * calls.
   */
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
