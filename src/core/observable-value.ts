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

  /** Sets the value and calls all listeners. With `failed`, a listener that throws doesn't keep the next ones from being called. */
  emit(value: Value, failed?: (error: unknown) => void) {
    this.#value = value
    this.#changes.emit(value, failed)
  }

  /** Calls the listener now, unless `emitCurrent` is false, and with each new value. Returns a function that ends the subscription. */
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
