import { describeErrorMessage } from './logging/errors'

/** Collects clean-up functions and runs each of them once. */
export class DisposerBag {
  readonly #disposers: (() => void)[] = []
  #disposed = false

  get isDisposed() {
    return this.#disposed
  }

  /** Adds clean-up functions. If `dispose` has already been called, they run at once. */
  add(...disposers: (() => void)[]) {
    if (this.#disposed) run(disposers, 'DisposerBag.add() after dispose()')
    else this.#disposers.push(...disposers)
  }

  /** Runs all clean-up functions, even if some of them throw, and then throws one error for all failures. */
  dispose() {
    this.#disposed = true
    run(this.#disposers.splice(0), 'DisposerBag.dispose()')
  }
}

function run(disposers: (() => void)[], during: string) {
  const failures: string[] = []
  for (const disposer of disposers) {
    try {
      disposer()
    } catch (error) {
      failures.push(describeErrorMessage(error))
    }
  }
  if (failures.length) throw new Error(`${failures.length} disposer(s) threw during ${during}: ${failures.join('; ')}`)
}
