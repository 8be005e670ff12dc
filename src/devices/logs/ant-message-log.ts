import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { Clock } from '../../core/clock'
import { millisecondsBefore1970 } from '../../core/logging/log-files'
import { AntMessageId } from '../protocols/ant/ids'
import { hexByte } from '../protocols/bytes'
import type { SupplementalLogFile } from './supplemental-log-file'

enum AntMessageDirection {
  Reception = 0,
  Transmission = 1,
  BurstTransmission = 2,
  BroadcastTransmission = 3,
}

const { BROADCAST_DATA_0x4E: broadcast, BURST_DATA_0x50: burst } = AntMessageId
const directions: Partial<Record<number, AntMessageDirection>> = {
  [broadcast]: AntMessageDirection.BroadcastTransmission,
  [burst]: AntMessageDirection.BurstTransmission,
}

/** Writes each message between the application and its ANT stick (a USB receiver) to a log file. */
export class AntMessageLog {
  constructor(
    private readonly file: Pick<SupplementalLogFile, 'isEnabled' | 'write'>,
    private readonly bus: MessageBus,
    private readonly clock: Clock,
  ) {}

  start() {
    const { bus } = this
    // Received messages are logged with their frame (start byte, length and checksum). Sent ones have none yet: they only get it in the
    // process that uses the ANT stick.
    bus.subscribe(MessageType.UsbManagerAntMessage, ({ data }) => this.#append(AntMessageDirection.Reception, data[2]!, data))
    bus.subscribe(MessageType.UsbManagerWriteBulk, ({ messages }) => {
      for (const { messageId, data } of messages) this.#append(directions[messageId] ?? AntMessageDirection.Transmission, messageId, data)
    })
  }

  #append(direction: AntMessageDirection, messageId: number, bytes: readonly number[]) {
    if (this.file.isEnabled) this.file.write([ticksOf(this.clock.now()), hex([direction]), hex([messageId, ...bytes])].join('\t'))
  }
}

const hex = (bytes: Iterable<number>) => Array.from(bytes, hexByte).join('').toUpperCase()

/** Formats the time of a log entry: units of 100 ns since the year 1, lowest byte first, as the tools that read these logs expect it. */
function ticksOf(milliseconds: number): string {
  const bytes = new DataView(new ArrayBuffer(8))
  bytes.setBigUint64(0, BigInt(10_000 * (milliseconds + millisecondsBefore1970)), true)
  return hex(new Uint8Array(bytes.buffer))
}
