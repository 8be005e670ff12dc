import { makeAutoObservable } from 'mobx'
import type { Clock } from '../../core/clock'
import { SimpleEmitter } from '../../core/simple-emitter'

export interface CountdownEvent {
  /** So many are left. */
  readonly second: number
  readonly source: 'local' | 'remote'
}

/** The countdown of whoever leads a group. */
export interface RemoteCountdown {
  readonly isCountingDown: boolean
  readonly countdownSeconds: number
  readonly hasCountdownCompletedOnce: boolean
}

/** The first second is shown one second after the start. */
const length = 6

/** Counts down to the first start of a ride, and never again. */
export class CountdownController {
  seconds = length
  mode: CountdownEvent['source'] | null = null
  hasCompletedOnce = false
  readonly countdownEvents = new SimpleEmitter<CountdownEvent>()
  #stop = () => {}

  constructor(private readonly clock: Clock) {
    makeAutoObservable<this, 'clock'>(this, { clock: false, countdownEvents: false })
  }

  get isCountingDown(): boolean {
    return this.mode !== null
  }

  startCountdown() {
    if (this.hasCompletedOnce) return
    this.seconds = length
    this.mode = 'local'
    this.#wait()
  }

  cancelCountdown() {
    if (this.hasCompletedOnce) return
    this.#stop()
    this.mode = null
    this.seconds = length
  }

  skipCountdown() {
    this.cancelCountdown()
    this.seconds = 0
    this.hasCompletedOnce = true
  }

  onRemoteMasterStatusEvent({ isCountingDown, countdownSeconds, hasCountdownCompletedOnce }: RemoteCountdown) {
    this.#stop()
    const isNew = isCountingDown && countdownSeconds < this.seconds
    this.seconds = countdownSeconds
    this.hasCompletedOnce = hasCountdownCompletedOnce
    this.mode = isCountingDown ? 'remote' : null
    if (isNew) this.countdownEvents.emit({ second: countdownSeconds, source: 'remote' })
  }

  /** When whoever leads can't be heard any more. */
  countOnAlone() {
    this.mode = 'local'
    this.#wait()
  }

  private count() {
    this.seconds--
    if (this.seconds > 0) this.#wait()
    else {
      this.mode = null
      this.hasCompletedOnce = true
    }
    this.countdownEvents.emit({ second: this.seconds, source: 'local' })
  }

  #wait() {
    this.#stop()
    this.#stop = this.clock.after(1000, () => this.count())
  }
}
