import { makeObservable, observable, runInAction } from 'mobx'
import { type Clock, systemClock } from '../../../core/clock'

/** `shown` is true for a while after a form was saved. */
export class SavedConfirmation {
  shown = false
  #isDisposed = false
  #keepShown?: () => void

  constructor(
    private readonly clock: Clock = systemClock,
    /** How long `shown` stays true, in milliseconds. */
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
