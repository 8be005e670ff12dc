/** Calls its listeners with each value, in the order in which they subscribed. */
export class SimpleEmitter<Value = void> {
  #subscriptions: { listener: (value: Value) => void; removed: boolean }[] = []

  get listenerCount() {
    return this.#subscriptions.length
  }

  /** Calls the listener with each later value. Returns a function that ends these calls. */
  subscribe(listener: (value: Value) => void): () => void {
    const subscription = { listener, removed: false }
    this.#subscriptions.push(subscription)
    return () => {
      subscription.removed = true
      this.#subscriptions = this.#subscriptions.filter((other) => other !== subscription)
    }
  }

  subscribeOnce(listener: (value: Value) => void): () => void {
    const remove = this.subscribe((value) => {
      remove()
      listener(value)
    })
    return remove
  }

  /**
   * Calls all listeners with this value. Listeners that subscribe during the call only get the next one. When a listener throws, the error
   * is passed to `failed` and the others still run; without `failed` it's thrown at once.
   */
  emit(value: Value, failed?: (error: unknown) => void) {
    for (const subscription of [...this.#subscriptions]) {
      if (subscription.removed) continue
      try {
        subscription.listener(value)
      } catch (error) {
        if (!failed) throw error
        failed(error)
      }
    }
  }
}
