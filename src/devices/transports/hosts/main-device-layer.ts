import { BusValueProducer } from '../../../core/bus/bus-values'
import type { MessageBus } from '../../../core/bus/message-bus'
import { describeError } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { DeviceLayer } from '../layer'

/** Runs programs that hold a radio. */
export interface DeviceHost {
  /** It has tried too often: another `start` of the layer makes a new host. */
  readonly hasGivenUp?: boolean
  /** The page that used the devices is another one now, or the computer has slept: what the programs know is out of date. */
  restart?(): void
  /** Completes when all that it started has ended, or was given up. */
  close(): Promise<void>
}

/** Makes a host, which touches no radio before the one of the layer before has let go of it. */
export type MakeDeviceHost = (memberId: number, previousClosed?: Promise<unknown>) => DeviceHost

/** Runs the device programs of one layer at a time. The windows learn which by the bus value `DeviceLayer`. */
export class MainDeviceLayer {
  readonly #published: BusValueProducer<'DeviceLayer'>
  #running?: { readonly layer: DeviceLayer; readonly memberId: number }
  #hosts: readonly DeviceHost[] = []
  #closing?: Promise<unknown>

  /** `choose` knows the member's roles and what this installation has. */
  constructor(
    private readonly choose: (roles: readonly string[]) => DeviceLayer,
    private readonly hostsOf: Readonly<Record<DeviceLayer, readonly MakeDeviceHost[]>>,
    messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {
    this.#published = new BusValueProducer('DeviceLayer', messageBus)
  }

  /** Answers the member's layer. Changes nothing when that already runs for this member. */
  start(memberId: number, roles: readonly string[]): DeviceLayer {
    const layer = this.choose(roles)
    const isRunning = this.#running?.layer === layer && this.#running.memberId === memberId
    if (isRunning && !this.#hosts.some((host) => host.hasGivenUp)) return layer
    void this.stop()
    this.#hosts = this.hostsOf[layer].map((make) => make(memberId, this.#closing))
    this.#running = { layer, memberId }
    this.#published.produce(layer)
    return layer
  }

  /** See `DeviceHost.restart`. */
  restart() {
    for (const host of this.#hosts) host.restart?.()
  }

  /** Completes when everything has ended, also what was stopped before. Never fails. */
  async stop(): Promise<void> {
    const hosts = this.#hosts
    this.#running = undefined
    this.#hosts = []
    if (hosts.length > 0) {
      const closing = Promise.all([this.#closing, ...hosts.map((host) => this.#close(host))])
      this.#closing = closing
      void closing.then(() => {
        if (this.#closing === closing) this.#closing = undefined
      })
    }
    await this.#closing
  }

  async #close(host: DeviceHost) {
    try {
      await host.close()
    } catch (error) {
      this.log.log(`device layer close failed: ${describeError(error)}`)
    }
  }
}
