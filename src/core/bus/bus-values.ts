import type { DeviceLayer } from '../../devices/transports/layer'
import type { MessageBus } from './message-bus'
import { MessageType } from './message-type'

/** Values that one process announces on the message bus and others need, in whatever order the processes start. */
export interface BusValues {
  /** The port on this computer of the embedded device service, a separate program that controls trainers and sensors. */
  WebSocketPort: number
  /** Tells which programs control the member's trainers and sensors. The main process chooses them. */
  DeviceLayer: DeviceLayer
  /** Information about the computer as JSON; "{}" when it couldn't be gathered. */
  SystemInfo: string
  /** Whether the web service can be reached. The main process decides it for all processes. */
  ServerAvailability: {
    serverIsAvailable: boolean
    /** True when an administrator has set the web service to count as unreachable, to try the application offline. */
    serverIsAvailableDebugEnabled: boolean
    /** True while it's unclear whether the web service can be reached. Any answer of the web service settles it. */
    isInQuestion: boolean
  }
  /** Additional data that is sent with every crash report. */
  RaygunCustomData: Partial<BusValues['RaygunMemberCustomDataFromMainRenderer']> & {
    LogRocket?: string
    WorkoutId?: number | null
    WorkoutRecordId?: string | null
    CurrentLogFileId?: string
  }
  RaygunMemberCustomDataFromMainRenderer: Record<
    | 'Email'
    | 'Gender'
    | 'FirstName'
    | 'LastName'
    | 'Name'
    | 'Ftp'
    | 'WeightKg'
    | 'WheelCirc'
    | 'CadenceTrigger'
    | 'ShowText'
    | 'IsMetric'
    | 'IsSoundMuted',
    string
  >
  // Values that only other programs with the same message protocol announce, never this application.
  CurrentLogFileId: string
  LogRocketSessionUrl: string
  LoggingMessageBusToEmbeddedService: never
}

export type BusValueName = keyof BusValues

export class BusValueProducer<Name extends BusValueName> {
  #latest?: { payload: BusValues[Name] }

  constructor(
    readonly gateName: Name,
    private readonly messageBus: MessageBus,
  ) {
    messageBus.subscribe(MessageType.AskBusValue, (ask) => {
      if (ask.gateName === gateName) this.#publish()
    })
  }

  get hasValue() {
    return this.#latest !== undefined
  }

  get value() {
    return this.#latest?.payload
  }

  produce(payload: BusValues[Name]) {
    this.#latest = { payload }
    this.#publish()
  }

  #publish() {
    if (this.#latest) void this.messageBus.publish({ type: MessageType.BusValue, gateName: this.gateName, ...this.#latest })
  }
}

export class BusValueConsumer<Name extends BusValueName> {
  constructor(
    readonly gateName: Name,
    private readonly messageBus: MessageBus,
  ) {}

  /**
   * Calls back with the present value, if there is one, and with every later one. The same value comes again whenever another process asks
   * for it. Returns a function that ends these calls.
   */
  whenValue(callback: (value: BusValues[Name]) => void): () => void {
    const end = this.#listen(callback)
    this.#ask()
    return end
  }

  whenValueOnce(callback: (value: BusValues[Name]) => void): () => void {
    const end = this.#listen((value) => {
      end()
      callback(value)
    })
    this.#ask()
    return end
  }

  #listen(callback: (value: BusValues[Name]) => void) {
    return this.messageBus.subscribe(MessageType.BusValue, ({ gateName, payload }) => {
      if (gateName === this.gateName) callback(payload as BusValues[Name])
    })
  }

  /**
   * Asks the process that announces this value to send it. Subscribe first: if it's this process, the answer comes before this method
   * returns.
   */
  #ask() {
    void this.messageBus.publish({ type: MessageType.AskBusValue, gateName: this.gateName })
  }
}
