import { describeError, errorStackText } from './errors'
import type { TaggedLogger } from './tagged-logger'

/** Logs an error that was never caught. */
export function logUnhandled(log: TaggedLogger, text: string, thrown: unknown) {
  log.logWithIndexing(errorStackText(thrown) ? text : `${text} (as string)`, describeError(thrown))
}
