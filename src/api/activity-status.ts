import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { type Clock, systemClock } from '../core/clock'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { SimpleEmitter } from '../core/simple-emitter'
import { ActivityProcessingStage } from '../enums/activity'
import { WebMessageName } from '../enums/services'

/** The web service's message that its processing of a ride has reached a new stage. */
export interface ActivityStatus {
  /** The number by which the web application identifies the ride. */
  id: number
  guid: string
  stage: ActivityProcessingStage
}

/** Remembers the processing stages of rides that the web service has reported since this process started. */
export class ActivityStatusService {
  readonly #known: ActivityStatus[] = []
  readonly #news = new SimpleEmitter<ActivityStatus>()
  #isInitialized = false

  constructor(
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
    private readonly clock: Clock = systemClock,
  ) {}

  initialize() {
    if (this.#isInitialized) return this.log.log('ActivityStatusService already initialized')
    this.#isInitialized = true
    this.messageBus.subscribe(MessageType.SignalRMessage, ({ payload: { name, params } }) => {
      if (name !== WebMessageName.ActivityProcessingComplete) return
      const status = params as ActivityStatus
      this.#known.push(status)
      this.#news.emit(status)
    })
  }

  /**
   * Resolves when the web service's processing of the ride reaches this stage, at once if it already has. The stage `Created` also
   * counts as reached when the ride's personal records are created, because that's a later stage. Rejects after the timeout.
   */
  async waitForStatus(rideGuid: string, stage: ActivityProcessingStage, timeoutMs = 10_000): Promise<ActivityStatus> {
    const { Created, Deleted } = ActivityProcessingStage
    const isReached = (reached: ActivityProcessingStage) => (stage === Created ? reached !== Deleted : reached === stage)
    const isIt = (status: ActivityStatus) => status.guid === rideGuid && isReached(status.stage)
    const known = this.#known.find(isIt)
    if (known) return known
    return new Promise((resolve, reject) => {
      const endListening = this.#news.subscribe((status) => {
        if (!isIt(status)) return
        endListening()
        endWaiting()
        resolve(status)
      })
      const endWaiting = this.clock.after(timeoutMs, () => {
        endListening()
        reject(new Error(`Timeout waiting for stage ${stage} on activity ${rideGuid}`))
      })
    })
  }
}
