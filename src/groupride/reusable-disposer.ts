import { DisposerBag } from '../core/disposer-bag'

/** Collects what undoes something. A reusable one is empty after `dispose` and collects anew; any other is closed for good. */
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
    // Before they run: what they begin is no longer theirs.
    if (this.reusable) this.#bag = new DisposerBag()
    bag.dispose()
  }
}
