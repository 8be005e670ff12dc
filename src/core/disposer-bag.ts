import { describeErrorMessage } from './logging/errors'

/** Collects what undoes something, and runs each of it once. */
export class DisposerBag {
  readonly #disposers: (() => void)[] = []
  #disposed = false

  get isDisposed() {
    return this.#disposed
  }

  /** After `dispose` nothing would run them any more, so they run at once. */
  add(...disposers: (() => void)[]) {
    if (this.#disposed) run(disposers, 'DisposerBag.add() after dispose()')
    else this.#disposers.push(...disposers)
  }

  /** One that throws doesn't keep the others from running. */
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
