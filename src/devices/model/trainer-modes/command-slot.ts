import type { Clock } from '../../../core/clock'

const writtenWithinMs = 2000
const retryAfterMs = 1000

/**
 * Sends commands to one trainer, one at a time. If several are added while one is being sent, only the newest of them
 * follows. A failed command is repeated, unless there is a newer one.
 */
export class CommandSlot<Command extends object> {
  #waiting: Command | null = null
  /** The command that is being sent to the trainer. Null when there is none, or when its result no longer matters. */
  #underWay: Command | null = null
  #cancelTimer = () => {}

  constructor(
    /** Sends the command to the trainer. Resolves when the trainer has accepted it. */
    private readonly send: (command: Command) => Promise<void>,
    private readonly clock: Clock,
    private readonly onFailure: (error: Error) => void,
  ) {}

  put(command: Command) {
    if (this.#underWay) this.#waiting = command
    else this.#begin(command)
  }

  clear() {
    this.#cancelTimer()
    this.#waiting = this.#underWay = null
  }

  #begin(command: Command) {
    this.#cancelTimer()
    // The same object may be sent again later. Copy it, so that the results of the two attempts can be told apart.
    const sent = { ...command }
    this.#underWay = sent
    const end = (error?: Error) => {
      if (this.#underWay !== sent) return
      this.#cancelTimer()
      const next = this.#waiting
      this.#waiting = this.#underWay = null
      if (error) this.onFailure(error)
      if (next) this.#begin(next)
      else if (error) this.#cancelTimer = this.clock.after(retryAfterMs, () => this.#begin(command))
    }
    this.#cancelTimer = this.clock.after(writtenWithinMs, () => end(new Error(`Not written within ${writtenWithinMs / 1000} s`)))
    this.send(sent).then(() => end(), end)
  }
}
