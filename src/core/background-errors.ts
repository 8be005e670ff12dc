import { onReactionError } from 'mobx'

/** Where errors go that nobody waits for. */
export interface ErrorReporter {
  sendError(error: unknown, context?: Record<string, unknown>): void
  tagDeviceLayer(layer: string): void
  attachCustomData(key: string, value: unknown): void
  detachCustomData(key: string): void
}

const maxPending = 20
const pending: [error: unknown, context?: Record<string, unknown>][] = []
let reporter: Pick<ErrorReporter, 'sendError'> | undefined

/** What fails before the window's crash reporter is there waits for it. After twenty errors the rest tells nothing new. */
export function reportError(error: unknown, context?: Record<string, unknown>) {
  if (reporter) reporter.sendError(error, context)
  else if (pending.length < maxPending) pending.push([error, context])
}

/** Called once the process's crash reporter can send. */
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
