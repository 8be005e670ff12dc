import type { ExternalProviderEndpoint } from '../../../api/endpoints/external-provider'
import type { RequestSender } from '../../../api/request-sender'
import type { MessageBus } from '../../../core/bus/message-bus'
import { describeError } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { trackedAction } from '../../../core/tracked-action'
import { type ExternalService, RequestStatus } from '../../../enums/services'
import { RequestStatusState } from '../../../members/request-status'

/** Sends workouts to the member's bike computer through external services, one workout at a time. */
export class ExternalProviderPushViewModel extends RequestStatusState {
  constructor(
    private readonly endpoint: Pick<ExternalProviderEndpoint, 'pushToProvider'>,
    private readonly sender: Pick<RequestSender, 'send'>,
    private readonly messageBus: Pick<MessageBus, 'publish'>,
    private readonly log: TaggedLogger,
  ) {
    super()
  }

  /** Sends a workout to an external service. Returns whether the service accepted it. */
  async pushToProvider(workoutId: number, provider: ExternalService): Promise<boolean> {
    if (this.Status === RequestStatus.Pending) return false
    this.setStatus(RequestStatus.Pending)
    try {
      await this.sender.send(() => this.endpoint.pushToProvider(workoutId, provider))
    } catch (error) {
      this.log.logWithIndexing(`Workout ${workoutId} was not pushed: ${describeError(error)}`)
      this.setStatus(RequestStatus.Error)
      return false
    }
    void this.messageBus.publish(trackedAction('ExternalProviderAdhocPush', provider))
    this.setStatus(RequestStatus.None)
    return true
  }
}
