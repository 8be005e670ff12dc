import type { Clock } from '../../../core/clock'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { toHexString } from '../../protocols/bytes'
import type { BluegigaTransceiver } from './transceiver'

/**
 * Time limit in milliseconds for one attempt to connect to a device. A device in range takes less than a second. No
 * other device can be found meanwhile.
 */
const linkMs = 5000
/**
 * Time limit in milliseconds for a reset of the Bluetooth dongle. It may still be busy with a command from before the
 * application started.
 */
const resetMs = 10_000
const connections = [0, 1, 2]

/** Flags with which the dongle reports that a connection to a device has just been established. */
const newLink = 0b101

export interface BluegigaAddress {
  readonly address: Uint8Array
  readonly addressType: number
}

/**
 * Shares the radio of the Bluetooth dongle. It either searches for devices or waits for one device to connect, so these
 * tasks run one after the other.
 */
export class BluegigaAntenna {
  #isScanWanted = false
  #isScanning = false
  #turn: Promise<unknown> = Promise.resolve()
  #awaited?: { readonly device: string; linked(connection?: number): void }

  constructor(
    private readonly dongle: BluegigaTransceiver,
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
  ) {
    dongle.listen(({ name, fields }) => {
      if (name !== 'Connection.Status' || (fields.flags & newLink) !== newLink) return
      if (this.#awaited?.device === toHexString(fields.address)) this.#awaited.linked(fields.connection)
      // Close a connection to a device that was established after the attempt to connect had been given up.
      else void dongle.ask('Connection.Disconnect', { connection: fields.connection }).catch(() => {})
    })
  }

  /**
   * Ends connections and searches that the dongle still runs since an earlier start of the application. It refuses to
   * end what isn't running, so errors are ignored.
   */
  async reset() {
    const response = undefined
    for (const connection of connections) await this.dongle.ask('Connection.Disconnect', { connection }, response, resetMs).catch(() => {})
    await this.dongle.ask('GAP.EndProcedure', {}, response, resetMs).catch(() => {})
    this.#isScanning = false
    await this.dongle.ask('System.Hello', {}, response, resetMs)
    await this.dongle.ask('System.GetInfo', {}, response, resetMs)
  }

  scan(isWanted: boolean): Promise<void> {
    this.#isScanWanted = isWanted
    return this.#inTurn(() => this.#scanAsWanted())
  }

  /** Tries to connect to a device until that succeeds or is cancelled. Returns the connection's number, or undefined after cancelling. */
  async connect(device: BluegigaAddress, signal: AbortSignal): Promise<number | undefined> {
    while (!signal.aborted) {
      const connection = await this.#inTurn(() => this.#connect(device, signal))
      if (connection !== undefined) return connection
    }
    return undefined
  }

  async #connect({ address, addressType }: BluegigaAddress, signal: AbortSignal): Promise<number | undefined> {
    if (signal.aborted) return undefined
    const giveUp = () => this.#awaited?.linked()
    const stop = this.clock.after(linkMs, giveUp)
    signal.addEventListener('abort', giveUp)
    const link = new Promise<number | undefined>((resolve) => {
      const linked = (connection?: number) => {
        this.#awaited = undefined
        resolve(connection)
      }
      this.#awaited = { device: toHexString(address), linked }
    })
    let connection: number | undefined
    try {
      // Ask for an exchange of data with the device every 30 to 450 ms, and count the connection as lost after 2 s without any.
      const timing = { conn_interval_min: 24, conn_interval_max: 360, timeout: 200, latency: 0 }
      await this.dongle.ask('GAP.ConnectDirect', { address, addr_type: addressType, ...timing })
      connection = await link
      return connection
    } finally {
      stop()
      signal.removeEventListener('abort', giveUp)
      this.#awaited = undefined
      // End the attempt also if the dongle hasn't answered in time, as it may still wait for the device.
      if (connection === undefined) await this.dongle.ask('GAP.EndProcedure', {}).catch(() => {})
      this.#isScanning = false
      await this.#scanAsWanted().catch((error) => this.log.log(`The search can't go on: ${describeErrorMessage(error)}`))
    }
  }

  async #scanAsWanted() {
    if (this.#isScanning === this.#isScanWanted) return
    // Search mode 1 of the dongle finds all devices that can be discovered, whether for a limited time or always.
    if (this.#isScanWanted) await this.dongle.ask('GAP.Discover', { mode: 1 })
    else await this.dongle.ask('GAP.EndProcedure', {})
    this.#isScanning = this.#isScanWanted
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#turn.then(work)
    this.#turn = done.catch(() => {})
    return done
  }
}
