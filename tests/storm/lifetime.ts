const forever = new Promise<never>(() => {})

/**
 * Lets a test kill a simulated process. All its calls to files, databases and the web service go through this class, and get no more
 * answers after its end.
 */
export class Lifetime {
  #isOver = false
  #plans: { left: number; work: () => void }[] = []
  readonly #underway = new Set<Promise<unknown>>()
  #tellEnd!: () => void
  readonly over = new Promise<void>((resolve) => (this.#tellEnd = resolve))

  through = <T extends object>(service: T): T =>
    new Proxy(service, {
      get: (target, name) => {
        const value = Reflect.get(target, name, target)
        return typeof value === 'function' ? (...args: unknown[]) => this.#call(() => value.apply(target, args)) : value
      },
    })

  /**
   * Calls `work` right before the process uses a file, a database or the web service again. `number` says how many such calls come first.
   */
  atCall(number: number, work: () => void) {
    this.#plans.push({ left: number, work })
  }

  forgetPlans() {
    this.#plans = []
  }

  /** Kills the simulated process. Calls that it has already made still take effect. */
  async end() {
    this.#isOver = true
    this.#tellEnd()
    await Promise.allSettled(this.#underway)
  }

  get isOver() {
    return this.#isOver
  }

  #call(call: () => unknown): unknown {
    for (const plan of this.#plans) if (plan.left-- === 0) plan.work()
    if (this.#isOver) return forever
    const result = call()
    if (!(result instanceof Promise)) return result
    this.#underway.add(result)
    const answer = result.finally(() => this.#underway.delete(result))
    return answer.then(
      (value) => (this.#isOver ? forever : value),
      (error) => {
        if (this.#isOver) return forever
        throw error
      },
    )
  }
}
