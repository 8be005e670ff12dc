import { type AntChannelConfig, channelMessages } from '../../protocols/ant/channel-messages'
import { antChannelPeriodForDeviceType } from '../../protocols/ant/device-types'
import { AntChannelType, antPlusFrequency } from '../../protocols/ant/ids'
import { type DesktopANTDeviceSearch, endlessSearch } from './search'
import type { AntStickCommands } from './stick-commands'

/** The channels of the ANT stick through which single devices receive commands. Channel 0 is reserved for the search. */
export class DesktopANTChannelPool {
  #availableChannels: number[] = []

  constructor(
    private readonly stick: AntStickCommands,
    private readonly search: DesktopANTDeviceSearch,
  ) {}

  /** Marks all channels as free after a reset of the ANT stick. `channelCount` is 0 when the stick was removed. */
  reset(channelCount: number) {
    this.#availableChannels = Array.from({ length: Math.max(0, channelCount - 1) }, (_, i) => i + 1)
  }

  claimChannel(): number | undefined {
    return this.#availableChannels.pop()
  }

  async connectChannel(channel: number, config: AntChannelConfig) {
    const period = antChannelPeriodForDeviceType(config.deviceTypeId)
    await this.stick.execute(
      channelMessages.assign(channel, AntChannelType.BASE_Slave_Receive_0x00, 0),
      channelMessages.id(channel, config),
      channelMessages.period(channel, period),
      channelMessages.frequency(channel, antPlusFrequency),
      // Let the channel search for its device without a time limit: otherwise the ANT stick silently closes the channel of a device that is
      // switched off for half a minute.
      channelMessages.lowPrioritySearchTimeout(channel, endlessSearch),
      channelMessages.searchTimeout(channel, 0),
    )
    await this.search.makeRoom()
    await this.stick.execute(channelMessages.open(channel))
  }

  /**
   * Closes a channel and makes it available for other devices. If the ANT stick doesn't answer, the channel stays unavailable until the
   * stick's next reset.
   */
  async releaseChannel(channel: number) {
    await this.stick.release(channel)
    this.#availableChannels.push(channel)
  }
}
