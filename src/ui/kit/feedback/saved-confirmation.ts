import { makeObservable, observable, runInAction } from 'mobx'
import { type Clock, systemClock } from '../../../core/clock'

/** Tells a form whether to show that it was saved: `shown` is true for three seconds after that. */
export class SavedConfirmation {
  shown = false
  #isDisposed = false
  #keepShown?: () => void

  constructor(
    private readonly clock: Clock = systemClock,
    /** Milliseconds for which `shown` stays true after a form was saved. */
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
