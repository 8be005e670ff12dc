import { makeObservable, observable, runInAction } from 'mobx'
import { type Clock, systemClock } from '../../../core/clock'

/** Says for a while that a form was saved. */
export class SavedConfirmation {
  shown = false
  #isDisposed = false
  #keepShown?: () => void

  constructor(
    private readonly clock: Clock = systemClock,
    /** In milliseconds. */
    private readonly time = 3000,
  ) {
    makeObservable(this, { shown: observable })
  }

  set = (shown: boolean) => {
    this.#keepShown?.()
    runInAction(() => (this.shown = shown))
    if (shown && !this.#isDisposed) this.#keepShown = this.clock.after(this.time, () => this.set(false))
  }

  dispose = () => {
    this.#isDisposed = true
    this.#keepShown?.()
  }
}
