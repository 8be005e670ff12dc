import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { clamp } from '../../../domain/helpers/numbers'

export interface ControllerSettings {
  readonly kP: number
  readonly kI: number
  readonly kD: number
  /** Lowest and highest value that the controller may return. */
  readonly min: number
  readonly max: number
}

/** A PID controller: moves a value gradually to its target. */
export class PowerMatchPIDController {
  target = 0
  #sumError = 0
  #lastError = 0
  #isClamped = false

  constructor(
    private readonly settings: ControllerSettings,
    private readonly log: TaggedLogger,
  ) {}

  update(current: number): number {
    const { kP, kI, kD, min, max } = this.settings
    const error = this.target - current
    // Stop summing up the errors while the controller's output is at its limit, or the sum would grow without end.
    if (!this.#isClamped) this.#sumError += error
    const p = kP * error
    const i = kI * this.#sumError
    const d = kD * (error - this.#lastError)
    this.#lastError = error
    const output = clamp(p + i + d, min, max)
    this.#isClamped = output !== p + i + d
    const terms = `P: ${Math.floor(p)}, I: ${Math.floor(i)}, D: ${Math.floor(d)}, Sum Err: ${this.#sumError}, Clamped: ${this.#isClamped}`
    this.log.logWithoutIndexing(`${terms}, Target: ${this.target}, Current: ${current}, Offset: ${output}`)
    return output
  }

  reset() {
    this.#sumError = 0
    this.#lastError = 0
    this.#isClamped = false
  }
}
