import { makeObservable, observable, runInAction } from 'mobx'
import type { AntChannelConfig, AntMessage } from '../../protocols/ant/channel-messages'
import { AntMessageId } from '../../protocols/ant/ids'
import { ConnectionState } from '../../states'
import type { DesktopANTChannelPool } from './channel-pool'
import type { AntStickCommands } from './stick-commands'

/** The connection to one ANT+ device through a channel of the ANT stick. Measurements arrive without it, but commands need it. */
export class ANTConnection {
  state = ConnectionState.Disconnected
  #channel?: number
  /** Connecting and disconnecting run one after the other, as each consists of several messages to the ANT stick. */
  #changes: Promise<unknown> = Promise.resolve()
  /** Data pages for the device are sent one after the other, as the ANT stick can only send one at a time. */
  #transfers: Promise<unknown> = Promise.resolve()

  constructor(
    readonly channelConfig: AntChannelConfig,
    private readonly pool: DesktopANTChannelPool,
    private readonly stick: AntStickCommands,
  ) {
    makeObservable(this, { state: observable })
  }

  connect(): Promise<void> {
    return this.#change(async () => {
      if (this.#channel !== undefined) return
      const channel = this.pool.claimChannel()
      if (channel === undefined) throw new Error('No available channels')
      this.#channel = channel
      this.#set(ConnectionState.Connecting)
      try {
        await this.pool.connectChannel(channel, this.channelConfig)
        // If the ANT stick was removed meanwhile, the device isn't connected.
        if (this.#channel === channel) this.#set(ConnectionState.Connected)
      } catch (error) {
        await this.#release()
        throw error
      }
    })
  }

  disconnect(): Promise<void> {
    return this.#change(async () => {
      if (this.#channel === undefined) return
      this.#set(ConnectionState.Disconnecting)
      await this.#release()
    })
  }

  /** Called when the ANT stick was removed, which has ended the connection. */
  forget() {
    this.#channel = undefined
    this.#set(ConnectionState.Disconnected)
  }

  /** Sends a data page of eight bytes to the device. Resolves when the device has received it and rejects when it hasn't. */
  send(page: readonly number[]): Promise<void> {
    const transfer = this.#transfers.then(async () => {
      if (this.#channel === undefined || this.state !== ConnectionState.Connected) throw new Error('The ANT+ device is not connected')
      const message: AntMessage = { messageId: AntMessageId.ACKNOWLEDGED_DATA_0x4F, data: [this.#channel, ...page] }
      await this.stick.transfer(message)
    })
    this.#transfers = transfer.catch(() => {})
    return transfer
  }

  async #release() {
    const channel = this.#channel
    if (channel !== undefined) await this.pool.releaseChannel(channel).catch(() => {})
    if (this.#channel === channel) this.forget()
  }

  #change(work: () => Promise<void>): Promise<void> {
    const change = this.#changes.then(work)
    this.#changes = change.catch(() => {})
    return change
  }

  #set(state: ConnectionState) {
    runInAction(() => (this.state = state))
  }
}
