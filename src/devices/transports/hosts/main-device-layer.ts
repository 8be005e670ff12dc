import { BusValueProducer } from '../../../core/bus/bus-values'
import type { MessageBus } from '../../../core/bus/message-bus'
import { describeError } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { DeviceLayer } from '../layer'

/** Runs the programs that hold one radio. */
export interface DeviceHost {
  /** True when a program has failed too often. The next `start` of the layer then creates a new host. */
  readonly hasGivenUp?: boolean
  /** Restarts the programs, as their state is outdated: the page that used the devices was reloaded, or the computer has slept. */
  restart?(): void
  /** Stops all programs. Resolves when they have ended or were given up. */
  close(): Promise<void>
}

/** Creates a host. It must not use the radio before `previousClosed` has settled. */
export type MakeDeviceHost = (memberId: number, previousClosed?: Promise<unknown>) => DeviceHost

/** Runs the device programs of one layer at a time. Windows learn the layer from the bus value `DeviceLayer`. */
export class MainDeviceLayer {
  readonly #published: BusValueProducer<'DeviceLayer'>
  #running?: { readonly layer: DeviceLayer; readonly memberId: number }
  #hosts: readonly DeviceHost[] = []
  #closing?: Promise<unknown>

  /** `choose` selects the layer by the member's roles. */
  constructor(
    private readonly choose: (roles: readonly string[]) => DeviceLayer,
    private readonly hostsOf: Readonly<Record<DeviceLayer, readonly MakeDeviceHost[]>>,
    messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {
    this.#published = new BusValueProducer('DeviceLayer', messageBus)
  }

  /** Starts the member's layer and returns it. Does nothing if it's already running for this member. */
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

  /** Restarts the programs, see `DeviceHost.restart`. */
  restart() {
    for (const host of this.#hosts) host.restart?.()
  }

  /** Stops the layer. Resolves when all its programs have ended, also those stopped earlier. Never rejects. */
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
