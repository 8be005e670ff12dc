import { getContainer } from '../services'
import { LoggingToMessageBus, TaggedLogger } from './tagged-logger'

/**
 * A logger for code that isn't created by the service container. Until the process has a service container, lines are written to the
 * console only.
 */
export class DefaultLogger extends TaggedLogger {
  constructor(tag: string) {
    super(tag, {
      log(...line) {
        const services = getContainer()
        if (services.isBound(LoggingToMessageBus)) services.get(LoggingToMessageBus).log(...line)
      },
    })
  }
}
