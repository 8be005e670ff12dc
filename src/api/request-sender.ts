import type { MessageBus } from '../core/bus/message-bus'
import { trackedAction } from '../core/tracked-action'
import type { OnlineService } from './online'

/** Sends requests that change data at the web service. Subclasses can hold them back. */
export class RequestSender {
  send<T>(request: () => Promise<T>): Promise<T> {
    return request()
  }
}

/**
 * Sends requests of windows with screens. While the web service can't be reached, it sends nothing and tells the member that the
 * application is offline.
 */
export class OfflineAwareSender extends RequestSender {
  constructor(
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly messageBus: Pick<MessageBus, 'publish'>,
    private readonly tellOffline: () => void,
  ) {
    super()
  }

  override async send<T>(request: () => Promise<T>): Promise<T> {
    if (this.online.isOnline) return request()
    void this.messageBus.publish(trackedAction('OfflineModalShown'))
    this.tellOffline()
    throw new OfflineWriteBlocked()
  }
}

export class OfflineWriteBlocked extends Error {
  override name = 'OfflineWriteBlocked'

  constructor() {
    super("Not sent: GlimmerFenn can't be reached")
  }
}
