import { BusValueProducer } from '../../../core/bus/bus-values'
import type { MessageBus } from '../../../core/bus/message-bus'
import { describeError } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { DeviceLayer } from '../layer'

/** Runs the programs that use one radio, such as Bluetooth. */
export interface DeviceHost {
  /** True when a program has failed so often that it's no longer restarted. The next `MainDeviceLayer.start` then starts it anew. */
  readonly hasGivenUp?: boolean
  /** Restarts the programs after the page that uses the devices was reloaded or the computer has slept, as their state is outdated. */
  restart?(): void
  /** Stops all programs. Resolves when they have ended, or when waiting for them was given up. */
  close(): Promise<void>
}

/** Creates the object that runs the programs for one radio. They must not use the radio before `previousClosed` has settled. */
export type MakeDeviceHost = (memberId: number, previousClosed?: Promise<unknown>) => DeviceHost

/**
 * There are several sets of programs that control devices, called layers. This class runs the one for the signed-in
 * member. Windows learn which one it is from the bus value `DeviceLayer`.
 */
export class MainDeviceLayer {
  readonly #published: BusValueProducer<'DeviceLayer'>
  #running?: { readonly layer: DeviceLayer; readonly memberId: number }
  #hosts: readonly DeviceHost[] = []
  #closing?: Promise<unknown>

  /** `choose` returns the device layer for a member with the given roles. */
  constructor(
    private readonly choose: (roles: readonly string[]) => DeviceLayer,
    private readonly hostsOf: Readonly<Record<DeviceLayer, readonly MakeDeviceHost[]>>,
    messageBus: MessageBus,
    private readonly log: TaggedLogger,
  ) {
    this.#published = new BusValueProducer('DeviceLayer', messageBus)
  }

  /** Starts the programs of the member's device layer and returns the layer. Does nothing if they already run for this member. */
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

  /** Stops the programs that control devices. Resolves when all have ended, also those stopped earlier. Never rejects. */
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
