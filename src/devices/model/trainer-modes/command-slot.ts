import type { Clock } from '../../../core/clock'

const writtenWithinMs = 2000
const retryAfterMs = 1000

/**
 * Keeps the commands to one trainer in order: one is under way, and of those that follow meanwhile only the newest waits. One that
 * isn't taken goes out again, unless there is a newer one.
 */
export class CommandSlot<Command extends object> {
  #waiting: Command | null = null
  /** Null as well once nobody cares any more how it ends. */
  #underWay: Command | null = null
  #cancelTimer = () => {}

  constructor(
    /** Completes when the trainer has taken it. */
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
    // An object of its own: the same command may go out again while the first still fails.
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
