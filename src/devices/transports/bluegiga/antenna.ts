import type { Clock } from '../../../core/clock'
import { describeErrorMessage } from '../../../core/logging/errors'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { toHexString } from '../../protocols/bytes'
import type { BluegigaTransceiver } from './transceiver'

/** It takes less than a second from a device that is there. Nobody else is heard in the meantime. */
const linkMs = 5000
/** The dongle may still be busy with what a program before this one has begun. */
const resetMs = 10_000
const connections = [0, 1, 2]

/** Connected, and just now. */
const newLink = 0b101

export interface BluegigaAddress {
  readonly address: Uint8Array
  readonly addressType: number
}

/** The dongle either scans or waits for one device that it's to connect. So these things wait for each other. */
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
      // It came up when nobody waited for it any more.
      else void dongle.ask('Connection.Disconnect', { connection: fields.connection }).catch(() => {})
    })
  }

  /** Ends what is left from an earlier run. Most of it isn't there, which the dongle says by refusing. */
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

  /** Tries until the signal ends it. Answers the number of the connection, or nothing. */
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
    try {
      // Intervals of 30 to 450 ms; a device that is silent for 2 s has gone.
      const timing = { conn_interval_min: 24, conn_interval_max: 360, timeout: 200, latency: 0 }
      await this.dongle.ask('GAP.ConnectDirect', { address, addr_type: addressType, ...timing })
      this.#isScanning = false
      const connection = await link
      if (connection === undefined) await this.dongle.ask('GAP.EndProcedure', {}).catch(() => {})
      return connection
    } finally {
      stop()
      signal.removeEventListener('abort', giveUp)
      this.#awaited = undefined
      await this.#scanAsWanted().catch((error) => this.log.log(`The search can't go on: ${describeErrorMessage(error)}`))
    }
  }

  async #scanAsWanted() {
    if (this.#isScanning === this.#isScanWanted) return
    // Whoever wants to be found, for a while or always.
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
