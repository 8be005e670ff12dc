import { type Clock, systemClock } from '../../src/core/clock'
import type { Page } from '../devices/link'

/** Message ids and response codes of an ANT stick, with the names that the description of its protocol gives them. */
const message = {
  channelEvent: 0x01,
  version: 0x3e,
  response: 0x40,
  unassign: 0x41,
  assign: 0x42,
  period: 0x43,
  searchTimeout: 0x44,
  frequency: 0x45,
  networkKey: 0x46,
  reset: 0x4a,
  open: 0x4b,
  close: 0x4c,
  request: 0x4d,
  broadcast: 0x4e,
  acknowledged: 0x4f,
  channelId: 0x51,
  channelStatus: 0x52,
  capabilities: 0x54,
  openScan: 0x5b,
  lowPrioritySearchTimeout: 0x63,
  extended: 0x66,
  startUp: 0x6f,
} as const

const code = {
  noError: 0x00,
  searchTimeout: 0x01,
  receiveFailed: 0x02,
  transferCompleted: 0x05,
  transferFailed: 0x06,
  channelClosed: 0x07,
  goToSearch: 0x08,
  wrongState: 0x15,
  notOpened: 0x16,
  idNotSet: 0x18,
  closeAllChannels: 0x19,
  transferInProgress: 0x1f,
  invalidMessage: 0x28,
  invalidNetwork: 0x29,
  invalidScanChannel: 0x31,
} as const
type Code = (typeof code)[keyof typeof code]

const channelCount = 8
const networkCount = 8
/** The radio frequency of ANT+ devices, in MHz above 2400. */
const antPlus = 57
const longestFrame = 45
/** After so many missed messages in a row, a channel of the stick searches for its device again. */
const missesBeforeSearch = 8

interface Channel {
  type: number
  network: number
  /** True for a channel that searches in the background: it reports every matching device, and never stays with one. */
  isBackground: boolean
  /** The device for which this channel of the stick searches. A field that is 0 matches every device. */
  id?: { deviceNumber: number; deviceType: number; transmissionType: number }
  /** Time between messages, in 1/32768 s. */
  period: number
  frequency: number
  /** How long this channel searches for its device, in units of 2.5 s; 255 means without end. A slow search follows the fast one. */
  timeouts: { fast: number; slow: number }
  state: 'assigned' | 'searching' | 'tracking' | 'closing'
  /** Id of the device whose messages this channel of the stick receives. */
  device?: string
  misses: number
  /** Eight bytes for the device, which has to confirm them. They wait for the device's next message, as it listens only after sending. */
  outgoing?: { page: Buffer; isSent: boolean }
  /** Cancels the timer that would change the channel's state. */
  stopWaiting(): void
}

/** Simulates the chip of an ANT stick, which takes commands of a computer as bytes and answers with bytes. */
export class AntStick {
  readonly #channels = new Map<number, Channel>()
  readonly #networks = new Set<number>()
  #isExtended = false
  /** True while the stick receives all ANT+ devices on channel 0. No other channel can be open then. */
  #isScanning = false
  #isStarting = false
  #stopStarting = () => {}
  #unread = Buffer.alloc(0)

  /**
   * @param toHost Sends bytes to the computer. @param acknowledge Sends eight bytes to a device. False when the device doesn't confirm
   * them.
   */
  constructor(
    private readonly toHost: (frame: Buffer) => void,
    private readonly acknowledge: (device: string, page: Buffer) => Promise<boolean>,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Handles bytes from the computer, which may contain several commands or a part of one. */
  write(bytes: Buffer) {
    this.#unread = Buffer.concat([this.#unread, bytes])
    while (this.#unread.length > 1) {
      const end = this.#unread[1]! + 4
      const mayBeFrame = this.#unread[0] === 0xa4 && end <= longestFrame
      if (mayBeFrame && this.#unread.length < end) return
      const frame = this.#unread.subarray(0, end)
      const isFrame = mayBeFrame && frame.reduce((sum, byte) => sum ^ byte) === 0
      // After invalid bytes, the next command may begin at any byte.
      this.#unread = this.#unread.subarray(isFrame ? end : 1)
      if (isFrame && !this.#isStarting) this.#take(frame[2]!, frame.subarray(3, -1))
    }
  }

  /** Receives a message of eight bytes that a device has sent. */
  hear({ id, channel: sender, page }: Page) {
    for (const [number, channel] of this.#channels) {
      const { id: wanted, state, isBackground } = channel
      const isOpen = state === 'searching' || state === 'tracking'
      if (!isOpen || !wanted || channel.frequency !== antPlus || !this.#networks.has(channel.network)) continue
      const fits = (['deviceNumber', 'deviceType', 'transmissionType'] as const).every((part) => [0, sender[part]].includes(wanted[part]))
      if (!fits) continue
      if (!isBackground && !this.#isScanning) {
        // A channel of the stick receives a device only if both are set to the same time between messages.
        if (channel.period !== sender.period || (channel.device ?? id) !== id) continue
        this.#track(number, channel, id)
      }
      const { deviceNumber, deviceType, transmissionType } = sender
      const extension = this.#isExtended ? [0x80, deviceNumber & 0xff, deviceNumber >> 8, deviceType, transmissionType] : []
      this.#send(message.broadcast, number, ...Buffer.from(page, 'hex'), ...extension)
    }
  }

  /** Restarts the stick's chip without any settings. It ignores all commands until it has sent its start-up message. */
  reset(reason = 0) {
    this.stop()
    this.#networks.clear()
    this.#isExtended = false
    this.#isScanning = false
    this.#isStarting = true
    this.#stopStarting = this.clock.after(100, () => {
      this.#isStarting = false
      this.#send(message.startUp, reason)
    })
  }

  stop() {
    this.#stopStarting()
    for (const channel of this.#channels.values()) channel.stopWaiting()
    this.#channels.clear()
  }

  #take(id: number, data: Buffer) {
    if (id === message.reset) return this.reset(0x20)
    if (id === message.request) return this.#tell(data[0] ?? 0, data[1])
    const number = data[0] ?? 0
    const answer = this.#configure(id, number, data.subarray(1))
    if (answer !== undefined) this.#send(message.response, number, id, answer)
  }

  #tell(number: number, id?: number) {
    const channel = this.#channels.get(number)
    if (id === message.capabilities) {
      // What the stick's chip can do: acknowledged messages, search lists, low-priority search; extended messages, scan mode, extended
      // assignment.
      return this.#send(id, channelCount, networkCount, 0x00, 0xba, 0x36, 0x00)
    }
    if (id === message.version) return this.#send(id, ...Buffer.from('SIM1.00\0\0\0\0'))
    if (id === message.channelId) {
      const { deviceNumber = 0, deviceType = 0, transmissionType = 0 } = channel?.id ?? {}
      return this.#send(id, number, deviceNumber & 0xff, deviceNumber >> 8, deviceType, transmissionType)
    }
    if (id === message.channelStatus) {
      const state = channel ? { assigned: 1, closing: 1, searching: 2, tracking: 3 }[channel.state] : 0
      return this.#send(id, number, state | ((channel?.network ?? 0) << 2) | (channel?.type ?? 0))
    }
    this.#send(message.response, number, message.request, code.invalidMessage)
  }

  /** Handles a command that configures a channel of the stick. Returns the response code, or undefined when an event follows instead. */
  #configure(id: number, number: number, data: Buffer): Code | undefined {
    if (id === message.networkKey) {
      if (data.length !== 8) return code.invalidMessage
      if (number >= networkCount) return code.invalidNetwork
      this.#networks.add(number)
      return code.noError
    }
    if (id === message.extended) {
      this.#isExtended = data[0] === 1
      return code.noError
    }
    if (number >= channelCount || data.length < (lengths[id] ?? Number.POSITIVE_INFINITY)) return code.invalidMessage
    const channel = this.#channels.get(number)
    if (id === message.assign) {
      if (channel) return code.wrongState
      if (data[1]! >= networkCount) return code.invalidNetwork
      this.#channels.set(number, {
        type: data[0]!,
        network: data[1]!,
        isBackground: ((data[2] ?? 0) & 1) === 1,
        period: 8192,
        frequency: 66,
        timeouts: { fast: 10, slow: 2 },
        state: 'assigned',
        misses: 0,
        stopWaiting() {},
      })
      return code.noError
    }
    if (!channel) return id === message.acknowledged ? code.notOpened : code.wrongState
    const isOpen = channel.state !== 'assigned'
    switch (id) {
      case message.unassign:
        // Only a closed channel can be unassigned. While a channel is still closing, the command fails: the computer has to wait for the
        // event that the channel is closed.
        if (isOpen) return code.wrongState
        this.#channels.delete(number)
        return code.noError
      case message.channelId:
        if (isOpen) return code.wrongState
        // The highest bit of this byte asks for devices in pairing mode, which makes no difference for the simulated ones.
        channel.id = { deviceNumber: data.readUInt16LE(), deviceType: data[2]! & 0x7f, transmissionType: data[3]! }
        return code.noError
      case message.period:
        channel.period = data.readUInt16LE()
        return code.noError
      case message.frequency:
        channel.frequency = data[0]!
        return code.noError
      case message.searchTimeout:
        channel.timeouts.fast = data[0]!
        return code.noError
      case message.lowPrioritySearchTimeout:
        channel.timeouts.slow = data[0]!
        return code.noError
      case message.openScan:
        if (number !== 0 || isOpen) return code.wrongState
        if (!channel.id) return code.idNotSet
        if ([...this.#channels.values()].some(({ state }) => state !== 'assigned')) return code.closeAllChannels
        this.#isScanning = true
        channel.state = 'searching'
        return code.noError
      case message.open:
        if (isOpen || this.#isScanning) return code.wrongState
        if (!channel.id) return code.idNotSet
        this.#search(number, channel)
        return code.noError
      case message.close:
        if (channel.state !== 'searching' && channel.state !== 'tracking') return code.wrongState
        channel.stopWaiting()
        channel.state = 'closing'
        // The channel closes only when its device would send the next message.
        channel.stopWaiting = this.clock.after((channel.period / 32768) * 1000, () => this.#closed(number, channel))
        return code.noError
      case message.acknowledged:
        if (!isOpen) return code.notOpened
        if (this.#isScanning) return code.invalidScanChannel
        if (channel.outgoing) return code.transferInProgress
        channel.outgoing = { page: Buffer.from(data), isSent: false }
        return
    }
    return code.invalidMessage
  }

  #search(number: number, channel: Channel) {
    channel.state = 'searching'
    channel.device = undefined
    const { fast, slow } = channel.timeouts
    channel.stopWaiting =
      fast === 255 || slow === 255
        ? () => {}
        : this.clock.after((fast + slow) * 2500, () => {
            this.#event(number, code.searchTimeout)
            this.#closed(number, channel)
          })
  }

  #track(number: number, channel: Channel, device: string) {
    channel.stopWaiting()
    channel.state = 'tracking'
    channel.device = device
    channel.misses = 0
    const period = (channel.period / 32768) * 1000
    const missed = () => {
      this.#event(number, code.receiveFailed)
      channel.misses++
      if (channel.misses < missesBeforeSearch) {
        channel.stopWaiting = this.clock.after(period, missed)
        return
      }
      this.#fail(number, channel)
      this.#event(number, code.goToSearch)
      this.#search(number, channel)
    }
    channel.stopWaiting = this.clock.after(period * 1.5, missed)
    void this.#transfer(number, channel, device)
  }

  async #transfer(number: number, channel: Channel, device: string) {
    const { outgoing } = channel
    if (!outgoing || outgoing.isSent) return
    outgoing.isSent = true
    const isAcknowledged = await this.acknowledge(device, outgoing.page)
    if (channel.outgoing !== outgoing) return
    channel.outgoing = undefined
    this.#event(number, isAcknowledged ? code.transferCompleted : code.transferFailed)
  }

  /** Reports that the bytes which waited to be sent to a device haven't arrived. */
  #fail(number: number, channel: Channel) {
    if (!channel.outgoing) return
    channel.outgoing = undefined
    this.#event(number, code.transferFailed)
  }

  #closed(number: number, channel: Channel) {
    this.#fail(number, channel)
    channel.state = 'assigned'
    channel.device = undefined
    if (number === 0) this.#isScanning = false
    this.#event(number, code.channelClosed)
  }

  #event(number: number, event: Code) {
    this.#send(message.response, number, message.channelEvent, event)
  }

  #send(id: number, ...data: number[]) {
    const frame = Buffer.from([0xa4, data.length, id, ...data, 0])
    frame[frame.length - 1] = frame.reduce((sum, byte) => sum ^ byte, 0)
    this.toHost(frame)
  }
}

/** Minimum number of bytes after the channel number, for each command to the stick. */
const lengths: Record<number, number> = {
  [message.unassign]: 0,
  [message.assign]: 2,
  [message.period]: 2,
  [message.searchTimeout]: 1,
  [message.frequency]: 1,
  [message.open]: 0,
  [message.close]: 0,
  [message.acknowledged]: 8,
  [message.channelId]: 4,
  [message.openScan]: 0,
  [message.lowPrioritySearchTimeout]: 1,
}
