import { DisposerBag } from '../core/disposer-bag'

/**
 * Collects functions that clean up, and calls them in `dispose`. If it's reusable, functions can be added after that; else adding one
 * throws.
 */
export class ReusableDisposer {
  #bag = new DisposerBag()

  constructor(private readonly reusable = false) {}

  add(...disposers: (() => void)[]) {
    if (this.#bag.isDisposed) throw new Error('disposer is disposed')
    this.#bag.add(...disposers)
  }

  dispose() {
    const bag = this.#bag
    if (bag.isDisposed) throw new Error('disposer is already disposed')
    // Begin a new list before calling the functions, as they may already add new ones.
    if (this.reusable) this.#bag = new DisposerBag()
    bag.dispose()
  }
}
