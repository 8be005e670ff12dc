/** A signal that tells an operation that it was cancelled. Its `reason`, which `throwIfAborted()` throws, is a `CancellationError`. */
export type CancellationToken = AbortSignal

export class CancellationError extends Error {
  override name = 'CancellationError'
}

export const isCancellation = (error: unknown): error is CancellationError => error instanceof CancellationError

/** Creates a cancellation token and can cancel it. Code that starts an operation keeps this object and passes only the token on. */
export class CancellationTokenSource {
  readonly #controller = new AbortController()

  get token(): CancellationToken {
    return this.#controller.signal
  }

  cancel(reason = 'Cancelled') {
    this.#controller.abort(new CancellationError(reason))
  }
}

/** Returns the result of `work`, but rejects as soon as the token is cancelled. The work itself then continues unless `stop` ends it. */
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
