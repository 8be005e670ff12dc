import type { MessageBus } from '../bus/message-bus'
import { MessageType } from '../bus/message-type'
import { derived, token } from '../services'
import { describeError, redactHeader } from './errors'

/** Sends the log lines of a process to the main process, which writes the log files. */
export class LoggingToMessageBus {
  constructor(private readonly messageBus: Pick<MessageBus, 'publish'>) {}

  /**
   * Writes a line to the log. `indexWithLogEntries` tells the log service whether to make the line searchable; null leaves the decision to
   * the service.
   */
  log(tag: string, message: string, indexWithLogEntries: boolean | null = null) {
    this.#publish({ type: MessageType.WriteLog, tag, message, indexWithLogEntries })
  }

  /** Asks the main process for a list of all complete log files. It answers with a `CompleteLogs` message. */
  requestCompleteLogs() {
    this.#publish({ type: MessageType.RequestCompleteLogs })
  }

  startNewLogFile(memberId?: number) {
    this.#publish({ type: MessageType.StartNewLogFile, memberId })
  }

  /** When a log line can't be sent, that is only written to the console, because callers of a logger can't handle it. */
  #publish(message: Parameters<MessageBus['publish']>[0]) {
    this.messageBus.publish(message).catch((error) => console.error('A line for the log was not delivered:', error))
  }
}

/** Writes lines to the console and the log files, each beginning with the same tag, such as "Rides". Never throws. */
export class TaggedLogger {
  constructor(
    readonly tag: string,
    private readonly loggingToMessageBus: Pick<LoggingToMessageBus, 'log'>,
  ) {}

  log(...values: unknown[]) {
    this.#write(null, values)
  }

  logWithIndexing(...values: unknown[]) {
    this.#write(true, values)
  }

  logWithoutIndexing(...values: unknown[]) {
    this.#write(false, values)
  }

  #write(indexed: boolean | null, values: unknown[]) {
    // During tests, nothing is logged. The test runner sets `VITEST` in its own processes, not in an application that a test starts.
    if (import.meta.env.VITEST && !import.meta.env.FORCE_TEST_LOGGING) return
    console.log(this.tag, ...values)
    this.loggingToMessageBus.log(this.tag, values.map(textOf).join(' '), indexed)
  }
}

export const ITaggedLogger = token<TaggedLogger>('ITaggedLogger')

export class TaggedLoggerFactory {
  constructor(private readonly loggingToMessageBus: LoggingToMessageBus) {}

  makeTaggedLogger(tag: string) {
    return new TaggedLogger(tag, this.loggingToMessageBus)
  }
}

/** Tells the service container to pass a logger with this tag to a service's constructor: `one(Rides, [logger('Rides')])`. */
export const logger = (tag: string) => derived(TaggedLoggerFactory, (loggers) => loggers.makeTaggedLogger(tag))

function textOf(value: unknown): string {
  if (value === undefined) return ''
  try {
    if (value instanceof Error) return String(value)
    if (typeof value === 'object') return JSON.stringify(value, redactHeader) ?? describeError(value)
  } catch {
    return describeError(value)
  }
  return typeof value === 'symbol' || typeof value === 'function' ? describeError(value) : String(value)
}
