import type { AntDeviceType } from '../../../domain/devices/identity'
import { toLittleEndianBytes } from '../bytes'
import { type AntChannelType, AntMessageId } from './ids'

/** A message to or from an ANT stick (a USB receiver), without the start byte, length and checksum around it. */
export interface AntMessage {
  readonly messageId: number
  readonly data: readonly number[]
}

/** An ANT+ device's address, which consists of three numbers. Only all three together are unique. */
export interface AntChannelConfig {
  readonly deviceNumber: number
  readonly deviceTypeId: AntDeviceType | 0
  readonly transmissionTypeId: number
}

const message =
  <Args extends readonly number[]>(messageId: AntMessageId, data: (...args: Args) => readonly number[] = (...args) => args) =>
  (...args: Args): AntMessage => ({ messageId, data: data(...args) })

const twoBytes = (value: number) => toLittleEndianBytes(value, 2)
/** Flag for opening an ANT channel that searches in the background while other channels are open. */
const extended = 1

/** Messages to the ANT stick that set up a channel. Their data begins with the channel's number. */
export const channelMessages = {
  assign: message<[channel: number, type: AntChannelType, network: number]>(AntMessageId.ASSIGN_CHANNEL_0x42),
  assignForSearch: message<[channel: number, type: AntChannelType, network: number]>(AntMessageId.ASSIGN_CHANNEL_0x42, (...args) => [
    ...args,
    extended,
  ]),
  id: (channel: number, { deviceNumber, deviceTypeId, transmissionTypeId }: AntChannelConfig, isPairing = false): AntMessage => ({
    messageId: AntMessageId.CHANNEL_ID_0x51,
    data: [channel, ...twoBytes(deviceNumber), isPairing ? deviceTypeId | 0x80 : deviceTypeId, transmissionTypeId],
  }),
  period: message<[channel: number, period: number]>(AntMessageId.CHANNEL_MESG_PERIOD_0x43, (channel, period) => [
    channel,
    ...twoBytes(period),
  ]),
  frequency: message<[channel: number, frequency: number]>(AntMessageId.CHANNEL_RADIO_FREQ_0x45),
  searchTimeout: message<[channel: number, timeout: number]>(AntMessageId.CHANNEL_SEARCH_TIMEOUT_0x44),
  lowPrioritySearchTimeout: message<[channel: number, timeout: number]>(AntMessageId.SET_LP_SEARCH_TIMEOUT_0x63),
  open: message<[channel: number]>(AntMessageId.OPEN_CHANNEL_0x4B),
  openScan: message<[channel: number]>(AntMessageId.OPEN_RX_SCAN_0x5B),
  close: message<[channel: number]>(AntMessageId.CLOSE_CHANNEL_0x4C),
  unassign: message<[channel: number]>(AntMessageId.UNASSIGN_CHANNEL_0x41),
  /** Makes the ANT stick add the sending device's address to each message that it receives. */
  tellSenders: (channel: number, isEnabled = true): AntMessage => ({
    messageId: AntMessageId.RX_EXT_MESGS_ENABLE_0x66,
    data: [channel, isEnabled ? 1 : 0],
  }),
} as const

/** Resets the ANT stick, which closes all channels. The stick reports when it has restarted. */
export const systemReset: AntMessage = { messageId: AntMessageId.SYSTEM_RESET_0x4A, data: [0] }

export const capabilitiesRequest: AntMessage = { messageId: AntMessageId.REQUEST_0x4D, data: [0, AntMessageId.CAPABILITIES_0x54] }

/** Sets the key of network 0 on the ANT stick. All channels use this network for ANT+. */
export const networkKey = (key: string): AntMessage => ({
  messageId: AntMessageId.NETWORK_KEY_0x46,
  data: [0, ...(key.match(/../g) ?? []).map((digits) => Number.parseInt(digits, 16))],
})
