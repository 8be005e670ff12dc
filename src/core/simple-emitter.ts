/** Tells its listeners each value, in the order in which they subscribed. */
export class SimpleEmitter<Value = void> {
  #subscriptions: { listener: (value: Value) => void; removed: boolean }[] = []

  get listenerCount() {
    return this.#subscriptions.length
  }

  /** Answers a function that ends the subscription. */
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
   * Whoever subscribes meanwhile hears the next value first. A listener's failure is the caller's, and those after it hear nothing;
   * unless `failed` is there to take it.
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
