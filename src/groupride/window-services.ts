import { ApiBaseUrlProvider } from '../api/hosts'
import { config } from '../core/config'
import { derived, one } from '../core/services'
import { RoomServiceAccess } from './room-service/client'

const roomServiceAddress = derived(
  ApiBaseUrlProvider,
  (api) => () => (config.roomServiceAddress || `${api.get()}rooms`).replace(/^http/, 'ws'),
)

/** For the main window, in which rides are ridden. */
export const groupRide = [one(RoomServiceAccess, [roomServiceAddress])]
