// Steps of sync jobs that only ask other services to do something.
import type { CancellationToken } from '../../api/http/cancellation'
import { MessageType } from '../../core/bus/message-type'
import { MemberSyncService } from '../../members/member-sync'
import { SyncContext } from './unit'

/** Synchronises the member's profile. */
export class MemberSyncCommand extends SyncContext {
  async execute(cancelToken: CancellationToken) {
    await this.context.container.get(MemberSyncService).sync(cancelToken)
  }
}

/** Asks the main process to download videos. The sync job doesn't wait for them. */
export class MediaSyncCommand extends SyncContext {
  async execute() {
    await this.context.messageBus.publish({ type: MessageType.SyncMedia })
  }
}
