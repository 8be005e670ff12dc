import { makeAutoObservable } from 'mobx'
import type { Clock } from '../../core/clock'
import { SimpleEmitter } from '../../core/simple-emitter'

export interface CountdownEvent {
  /** Seconds that are left. */
  readonly second: number
  readonly source: 'local' | 'remote'
}

/** The countdown to the start of a group ride, as the computer of the group's leader reports it. */
export interface RemoteCountdown {
  readonly isCountingDown: boolean
  readonly countdownSeconds: number
  readonly hasCountdownCompletedOnce: boolean
}

/** Length of the countdown in seconds. The rider sees 5 as the first number, one second after it begins. */
const length = 6

/** Counts down to the start of a ride. When the ride continues after a pause, there is no countdown. */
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

  /** Continues the countdown on this computer when the connection to the group's leader is lost. */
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
