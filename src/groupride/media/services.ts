import { ApiBaseUrlProvider } from '../../api/hosts'
import { HttpClient } from '../../api/http/client'
import { OnlineService } from '../../api/online'
import { config } from '../../core/config'
import { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { Services } from '../../core/services'
import { SystemInfoProvider } from '../../core/system-info'
import { UniqueInstanceId } from '../../members/global-settings'
import { MemberService } from '../../members/member-service'
import { LiveSwitchClient, type LiveSwitchRiders } from './live-switch-client'
import { MediaServiceClient } from './service'
import { AudioVideoStreamManager } from './stream-manager'

/** Creates the connection to the sound and video of a group ride. It does nothing until `start` is called. */
export const connectMedia = (services: Services) => (riders: LiveSwitchRiders) => {
  const address = socketAddress(services.get(ApiBaseUrlProvider), config.mediaServiceAddress, 'media')
  const log = services.get(TaggedLoggerFactory).makeTaggedLogger('LiveSwitchClient')
  return new LiveSwitchClient(riders, {
    log,
    members: services.get(MemberService),
    instanceId: services.get(UniqueInstanceId),
    http: services.get(HttpClient),
    devices: services.get(AudioVideoStreamManager),
    online: services.get(OnlineService),
    systemInfo: services.get(SystemInfoProvider),
    connect: (tag, listener) => new MediaServiceClient(tag, listener, { address, log }),
  })
}

/** Returns a function that gives the address of a service: the configured one, or else a path below the web service's address. */
export const socketAddress = (api: ApiBaseUrlProvider, own: string, name: string) => () =>
  (own || `${api.get()}${name}`).replace(/^http/, 'ws')
