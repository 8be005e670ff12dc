import type { Clock } from '../../../core/clock'

const writtenWithinMs = 2000
const retryAfterMs = 1000

/**
 * Sends commands to one trainer in order, one at a time. Of those put meanwhile only the newest is sent next. A failed
 * command is retried, unless there is a newer one.
 */
export class CommandSlot<Command extends object> {
  #waiting: Command | null = null
  /** The command that is being sent. Null when there is none, or when its result no longer matters. */
  #underWay: Command | null = null
  #cancelTimer = () => {}

  constructor(
    /** Resolves when the trainer has accepted the command. */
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
    // Copy the command, so that its result can be told from that of a later attempt with the same object.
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
