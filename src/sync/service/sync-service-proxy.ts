import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SyncRequests } from '../../members/sync-requests'

type Request = Message<
  | typeof MessageType.SyncMember
  | typeof MessageType.SyncMemberSetting
  | typeof MessageType.SyncTranslation
  | typeof MessageType.SyncExecuteResyncRide
>

/** The sync worker's service, as other processes see it. */
export class SyncServiceProxy implements SyncRequests {
  constructor(
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {}

  syncMember(timezoneUpdated = false) {
    return this.#ask({ type: MessageType.SyncMember, timezoneUpdated })
  }

  /** The worker gives all of these the same priority. */
  syncMemberSetting(id: string) {
    this.log.log('syncMemberSetting', { id })
    return this.#ask({ type: MessageType.SyncMemberSetting, id })
  }

  syncTranslations() {
    this.log.log('syncTranslations')
    return this.#ask({ type: MessageType.SyncTranslation })
  }

  resyncRide(workoutRecordId: string, timeout = 15_000) {
    return this.#ask({ type: MessageType.SyncExecuteResyncRide, workoutRecordId, timeout }, timeout / 1000 + 1)
  }

  cancel(reason: string) {
    void this.messageBus.publish({ type: MessageType.SyncCancel, reason })
  }

  async #ask(request: Request, timeout = 180): Promise<boolean> {
    try {
      const { message } = await this.messageBus.publish(request, { wait: { timeout, debugName: request.type } })
      return message.startsWith('success')
    } catch (error) {
      this.log.log(`${request.type} found no answer`, error)
      return false
    }
  }
}
