import type { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import type { Clock } from '../../../core/clock'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { NativeAntCommand, NativeAntOrder, NativeAntSnapshot, NativeEvent, NativeTrainerMode } from './protocol'

export interface NativeAntEvents {
  state(state: string, isAvailable: boolean): void
  /** Called for new and known devices. */
  snapshot(snapshot: NativeAntSnapshot): void
  removed(id: string, generation: number): void
  commandResult(result: { readonly success: boolean }): void
  /** Called when the native session program has restarted. */
  spawned(): void
}

/** Time limit in milliseconds for an answer of the native session program. Finding an ANT stick or a device may take a while. */
const replyWaitMs = 90_000

/**
 * The main window's connection to the part of the native session program that controls ANT+ devices. Methods resolve
 * when the command is carried out.
 */
export class NativeSessionAntModule {
  readonly #pending = new Map<number, (error?: Error) => void>()
  #lastNumber = 0

  constructor(
    private readonly bus: MessageBus,
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
  ) {
    bus.subscribe(MessageType.NativeSessionEvent, ({ event }) => this.#settle(event))
  }

  /** Starts passing the session program's events to `events`. Must be called only once. */
  listen(events: NativeAntEvents) {
    this.bus.subscribe(MessageType.NativeSessionEvent, ({ event }) => tell(event, events))
  }

  start = () => this.#request({ type: 'ant-start' })
  startSearch = () => this.#request({ type: 'ant-start-search' })
  stopSearch = () => this.#request({ type: 'ant-stop-search' })
  suspend = () => this.#request({ type: 'ant-suspend' })
  connect = (id: string) => this.#request({ type: 'ant-connect', id })
  disconnect = (id: string) => this.#request({ type: 'ant-disconnect', id })
  forget = (id: string) => this.#request({ type: 'ant-forget', id })
  /** Sets the mode of a trainer. `value` is the target in watts, the resistance from 0 to 1, or the level, depending on the mode. */
  setTrainerMode = (id: string, mode: NativeTrainerMode, value: number) => this.#request({ type: 'ant-set-trainer-mode', id, mode, value })
  requestZeroCalibration = (id: string) => this.#request({ type: 'ant-request-zero-calibration', id })
  requestSpindown = (id: string) => this.#request({ type: 'ant-request-spindown', id })
  cancelSpindown = (id: string) => this.#request({ type: 'ant-cancel-spindown', id })
  setCalibrationOffset = (id: string, offset: number) => this.#request({ type: 'ant-set-calibration-offset', id, offset })
  setUserConfig = (id: string, wheelCircumferenceMeters: number | null = null, riderWeightKg: number | null = null) =>
    this.#request({ type: 'ant-set-user-config', id, wheelCircumferenceMeters, riderWeightKg })

  #request(order: NativeAntOrder): Promise<void> {
    const requestId = ++this.#lastNumber
    if (requestId === 1) void this.bus.publish({ type: MessageType.NativeSessionStart })
    const command: NativeAntCommand = { ...order, requestId }
    return new Promise((resolve, reject) => {
      const settle = (error?: Error) => {
        this.#pending.delete(requestId)
        stopWaiting()
        if (error) reject(error)
        else resolve()
      }
      const stopWaiting = this.clock.after(replyWaitMs, () => settle(new Error('ANT request timed out')))
      this.#pending.set(requestId, settle)
      this.bus.publish({ type: MessageType.NativeSessionCommand, command }).catch(settle)
    })
  }

  #settle(event: NativeEvent) {
    if (event.type === 'ant-reply')
      this.#pending.get(Number(event.requestId))?.(event.error === null ? undefined : new Error(String(event.error)))
    if (event.type !== 'ant-state' || event.origin !== 'supervisor') return
    this.log.log(`native session exited; rejecting pending ANT requests (${this.#pending.size})`)
    for (const settle of [...this.#pending.values()]) settle(new Error('native session exited'))
  }
}

function tell(event: NativeEvent, events: NativeAntEvents) {
  switch (event.type) {
    case 'ant-state':
      return events.state(event.state, event.isAvailable)
    case 'ant-discovered':
    case 'ant-snapshot':
      return events.snapshot(event)
    case 'ant-removed':
      return events.removed(event.id, event.generation)
    case 'ant-command-result':
      return events.commandResult(event)
    case 'ant-session-spawned':
      return events.spawned()
  }
}
