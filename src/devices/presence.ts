import { computed, makeObservable, observable, runInAction } from 'mobx'
import type { Clock } from '../core/clock'

/** Tracks whether a device has sent anything lately, as radios don't report when a device is out of range. */
export class Presence {
  isSeen = false
  #stop = () => {}

  constructor(
    private readonly milliseconds: number,
    private readonly clock: Pick<Clock, 'after'>,
    /** Called when nothing has been received from the device for the given time, unless `end` was called before. */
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
