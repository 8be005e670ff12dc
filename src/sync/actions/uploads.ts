// The actions that send files. Before logs are packed, whoever writes some closes those that are due.
import { LoggingToMessageBus } from '../../core/logging/tagged-logger'
import { AppZipUploader } from '../uploads/app-data'
import { FailedArchivePurge, LogArchiveUploader } from '../uploads/log-archive-uploader'
import { LogArchiver } from '../uploads/log-archiver'
import { BleTapeUploader } from '../uploads/tapes'
import { CatalogSyncAction } from './catalog'
import { SyncCategory } from './category'
