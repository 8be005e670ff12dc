import { DisposerBag } from '../core/disposer-bag'

/** Collects cleanup functions. A reusable disposer can be filled again after `dispose`; any other throws. */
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
    // Replace the bag first, as the functions may already add new ones.
    if (this.reusable) this.#bag = new DisposerBag()
    bag.dispose()
  }
}
