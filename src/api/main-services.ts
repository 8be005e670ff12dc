import { MessageBus } from '../core/bus/message-bus'
import { FileSystem } from '../core/files/file-system'
import { logger } from '../core/logging/tagged-logger'
import { one } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { GlobalSettingRepository } from '../members/global-settings'
import { DesktopLinkProvider } from './links'
import { MediaSyncService } from './media'

/** What the main process does for the web service's clients in the windows. */
export const media = [
  one(DesktopLinkProvider, [FileSystem, SystemInfoProvider]),
  one(MediaSyncService, [MessageBus, DesktopLinkProvider, FileSystem, GlobalSettingRepository, logger('MediaSyncService')]),
]
