import { MessageBus } from './bus/message-bus'
import { FileSystem } from './files/file-system'
import { WorkoutFileEncryption } from './files/workout-file-encryption'
import { FailedArchiveCleaner } from './logging/failed-archive-cleaner'
import { ITaggedLogger, LoggingToMessageBus, logger, TaggedLogger, TaggedLoggerFactory } from './logging/tagged-logger'
import { alias, each, given, one } from './services'
import { SystemInfoProvider } from './system-info'

/** The classes that the service container of every process offers. Each process adds its own `MessageBus`. */
export const core = [
  one(LoggingToMessageBus, [MessageBus]),
  one(TaggedLoggerFactory, [LoggingToMessageBus]),
  each(TaggedLogger, [given('TaggedLogger-not-named'), LoggingToMessageBus]),
  alias(ITaggedLogger, TaggedLogger),
  one(FileSystem, []),
  one(WorkoutFileEncryption, []),
  one(SystemInfoProvider, []),
  one(FailedArchiveCleaner, [FileSystem, logger('FailedArchiveCleaner')]),
]
