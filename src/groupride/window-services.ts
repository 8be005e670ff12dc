import { ApiBaseUrlProvider } from '../api/hosts'
import { config } from '../core/config'
import { TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { derived, one } from '../core/services'
import { MemberSettingService } from '../members/member-settings'
import { AudioVideoStreamManager } from './media/stream-manager'
import { RoomServiceAccess } from './room-service/client'

const roomServiceAddress = derived(
  ApiBaseUrlProvider,
  (api) => () => (config.roomServiceAddress || `${api.get()}rooms`).replace(/^http/, 'ws'),
)

/** For the main window, in which rides are ridden. */
export const groupRide = [
  one(RoomServiceAccess, [roomServiceAddress]),
  one(AudioVideoStreamManager, [MemberSettingService, TaggedLoggerFactory]),
]
