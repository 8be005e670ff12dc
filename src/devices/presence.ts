import { computed, makeObservable, observable, runInAction } from 'mobx'
import type { Clock } from '../core/clock'

/** Has something shown a sign of life lately? Radios don't tell when a device goes. */
export class Presence {
  isSeen = false
  #stop = () => {}

  constructor(
    private readonly milliseconds: number,
    private readonly clock: Pick<Clock, 'after'>,
    /** Hears when the time has run out, not when somebody else has ended it. */
    private readonly onLost: () => void = () => {},
  ) {
    makeObservable(this, { isSeen: observable, isLost: computed })
  }

  get isLost(): boolean {
    return !this.isSeen
  }

  see() {
    this.#stop()
    this.#stop = this.clock.after(this.milliseconds, () => {
      this.#set(false)
      this.onLost()
    })
    this.#set(true)
  }

  end() {
    this.#stop()
    this.#set(false)
  }

  #set(isSeen: boolean) {
    runInAction(() => (this.isSeen = isSeen))
  }
}
