// Units whose work other services do.
import type { CancellationToken } from '../../api/http/cancellation'
import { MessageType } from '../../core/bus/message-type'
import { MemberSyncService } from '../../members/member-sync'
import { SyncContext } from './unit'

/** The member's profile. */
export class MemberSyncCommand extends SyncContext {
  async execute(cancelToken: CancellationToken) {
    await this.context.container.get(MemberSyncService).sync(cancelToken)
  }
}

/** The main process fetches the videos, whatever becomes of this run. */
export class MediaSyncCommand extends SyncContext {
  async execute() {
    await this.context.messageBus.publish({ type: MessageType.SyncMedia })
  }
}
