import { getContainer } from '../services'
import { LoggingToMessageBus, TaggedLogger } from './tagged-logger'

/** For code that no container makes. Until the process has its services, lines reach the console only. */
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
