import { makeAutoObservable } from 'mobx'
import type { Clock } from '../../../core/clock'

/** A countdown in whole seconds, which screens show during a calibration. All properties are observable. */
export class CalibrationCountdown {
  secondsLeft: number
  isCountingDown = false
  finished = false
  #stop = () => {}

  constructor(
    private readonly clock: Clock,
    readonly seconds = 20,
  ) {
    this.secondsLeft = seconds
    makeAutoObservable<this, 'clock'>(this, { clock: false, seconds: false })
  }

  startCountdown() {
    this.reset()
    this.isCountingDown = true
    this.#stop = this.clock.after(1000, () => this.tick())
  }

  reset() {
    this.#stop()
    this.secondsLeft = this.seconds
    this.isCountingDown = false
    this.finished = false
  }

  private tick() {
    this.secondsLeft--
    this.finished = this.secondsLeft === 0
    this.isCountingDown = !this.finished
    if (this.isCountingDown) this.#stop = this.clock.after(1000, () => this.tick())
  }
}
