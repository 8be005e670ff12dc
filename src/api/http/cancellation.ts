/** Goes with a piece of work that may be called off. Its `throwIfAborted()` and `reason` give a `CancellationError`. */
export type CancellationToken = AbortSignal

export class CancellationError extends Error {
  override name = 'CancellationError'
}

export const isCancellation = (error: unknown): error is CancellationError => error instanceof CancellationError

/** Stays with whoever may call the work off. */
export class CancellationTokenSource {
  readonly #controller = new AbortController()

  get token(): CancellationToken {
    return this.#controller.signal
  }

  cancel(reason = 'Cancelled') {
    this.#controller.abort(new CancellationError(reason))
  }
}

/** Fails as soon as the token is cancelled. The work itself goes on, unless `stop` ends it. */
export async function orCancelled<T>(work: Promise<T>, token: CancellationToken | undefined, stop?: () => void): Promise<T> {
  if (!token) return work
  let forget = () => {}
  const cancelled = new Promise<never>((_, reject) => {
    const fail = () => {
      stop?.()
      reject(token.reason)
    }
    if (token.aborted) fail()
    token.addEventListener('abort', fail)
    forget = () => token.removeEventListener('abort', fail)
  })
  return Promise.race([work, cancelled]).finally(forget)
}
