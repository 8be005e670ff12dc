import { type Load, Simulator } from '../devices/link'
import { Rider } from '../devices/rider'

/** Gives the trainer the same simulated rider as all other devices while these run, and otherwise a rider of its own. */
export class RiderLink {
  readonly #simulator: Simulator
  readonly #own = new Rider()
  #isOwn?: boolean

  /** @param onChange Called when the rider's values change, such as power or the counted turns of wheel and crank. */
  constructor(onChange: () => void, simulatorPort?: number) {
    this.#simulator = new Simulator(simulatorPort)
    const change = (isOwn: boolean) => {
      if (this.#isOwn !== undefined && this.#isOwn !== isOwn) onChange()
      this.#isOwn = isOwn
    }
    this.#simulator.on('up', () => change(false))
    this.#simulator.on('down', () => change(true))
  }

  async ride() {
    return this.#simulator.isUp ? await this.#simulator.call('ride') : this.#own.ride()
  }

  /**
   * Applies a trainer's command to the rider. Returns false when trainers are set to refuse commands, and undefined when they are set not
   * to answer.
   */
  async command(text: string, load?: Load): Promise<boolean | undefined> {
    if (this.#simulator.isUp) {
      return await this.#simulator.call('command', 'network-trainer', text, load).then(
        (answers) => answers || undefined,
        () => false,
      )
    }
    if (load) this.#own.load = load
    return true
  }

  close() {
    this.#simulator.close()
  }
}
