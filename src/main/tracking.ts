import type { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { systemClock } from '../core/clock'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../core/system-info'
import { trackedAction } from '../core/tracked-action'

/** Logs what members do in the application. Each action is one line with the member's id, the system's version and the ride's id. */
export class ActionTracker {
  #memberId: number | undefined
  #rideId: string | null = null

  constructor(
    private readonly systemInfo: SystemInfoProvider,
    private readonly messageBus: MessageBus,
    private readonly log: TaggedLogger,
    private readonly actionLog: TaggedLogger,
  ) {}

  init() {
    this.messageBus.subscribe(MessageType.DidLogin, ({ id }) => void (this.#memberId = id))
    this.messageBus.subscribe(MessageType.RequestLogout, () => void (this.#memberId = undefined))
    this.messageBus.subscribe(MessageType.PreviewRideIsLoaded, ({ workoutRecordId }) => void (this.#rideId = workoutRecordId))
    this.messageBus.subscribe(MessageType.TrackedAction, ({ value: { action, value } }) => this.track(action, value))
  }

  track(action: string, value?: unknown) {
    try {
      const { osVersion, appVersion } = this.systemInfo
      // If a field is undefined or null, `join` writes nothing between its commas. So all other fields keep their places in the line.
      const fields = [action, this.#memberId, osVersion, appVersion, 'Desktop', this.#rideId, JSON.stringify(value)]
      this.actionLog.logWithoutIndexing(fields.join(','))
    } catch (error) {
      this.log.logWithIndexing(`Failed to log tracking action ${action}`, error)
    }
  }
}

const awayMs = 20 * 60_000

/** Tracks when members open the application or return to it after at least twenty minutes. */
export function trackWakes(messageBus: MessageBus, clock = systemClock) {
  let left: number | undefined
  messageBus.subscribe(MessageType.AppDeactivated, () => void (left ??= clock.now()))
  messageBus.subscribe(MessageType.AppActivated, () => {
    if (left !== undefined && clock.now() - left >= awayMs) wake()
    left = undefined
  })
  const wake = () => void messageBus.publish(trackedAction('AppWake'))
  wake()
}
