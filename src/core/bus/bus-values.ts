import type { DeviceLayer } from '../../devices/transports/layer'
import type { MessageBus } from './message-bus'
import { MessageType } from './message-type'

/** What one process knows and others need, whichever of them starts first. */
export interface BusValues {
  /** The local port of the embedded device service. */
  WebSocketPort: number
  /** Who talks to the member's devices; the main process decides it. */
  DeviceLayer: DeviceLayer
  /** JSON of the machine's system record; "{}" when it couldn't be gathered. */
  SystemInfo: string
  /** Whether the web service is there, as the main process judges it for all. */
  ServerAvailability: {
    serverIsAvailable: boolean
    /** An administrator wants it to look away. */
    serverIsAvailableDebugEnabled: boolean
    /** Any answer would settle it. */
    isInQuestion: boolean
  }
  /** Goes with every crash report. */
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
  // Nothing in this application produces these.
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
   * The callback gets the present value, if there is one, and every later one. It also hears the same value again
   * whenever another consumer asks for it. Answers a function that ends the listening.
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

  /** Comes after listening: a producer in this process answers at once. */
  #ask() {
    void this.messageBus.publish({ type: MessageType.AskBusValue, gateName: this.gateName })
  }
}
