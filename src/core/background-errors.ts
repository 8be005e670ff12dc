import { onReactionError } from 'mobx'

/** Reports errors of work in the background, which has no caller that could catch them. */
export interface ErrorReporter {
  sendError(error: unknown, context?: Record<string, unknown>): void
  tagDeviceLayer(layer: string): void
  attachCustomData(key: string, value: unknown): void
  detachCustomData(key: string): void
}

const maxPending = 20
const pending: [error: unknown, context?: Record<string, unknown>][] = []
let reporter: Pick<ErrorReporter, 'sendError'> | undefined

/**
 * Reports an error of work in the background. Errors that happen before the process has a crash reporter are kept, up to twenty, and sent
 * later.
 */
export function reportError(error: unknown, context?: Record<string, unknown>) {
  if (reporter) reporter.sendError(error, context)
  else if (pending.length < maxPending) pending.push([error, context])
}

/** Sets the crash reporter of this process, and sends it the errors that were kept until now. */
export function setErrorReporter(given: Pick<ErrorReporter, 'sendError'>) {
  if (!reporter) onReactionError(reportReactionError)
  reporter = given
  for (const [error, context] of pending.splice(0)) reporter.sendError(error, context)
}

function reportReactionError(error: unknown, { name_: derivationName }: { name_: string }) {
  try {
    reportError(error, { derivationName })
  } catch (failure) {
    console.error('Reaction-error reporting failed', failure)
  }
}
