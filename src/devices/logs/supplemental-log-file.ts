import { reaction } from 'mobx'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { Clock } from '../../core/clock'
import type { FileSystem } from '../../core/files/file-system'
import { logFileName, logFolder, newTickId } from '../../core/logging/log-files'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { MemberSettingService } from '../../members/member-settings'
import { MemberSettingKey } from '../../members/setting-keys'
import type { DeviceLogsInUseRegistry } from './logs-in-use'

/** The transport, such as ANT+, whose traffic a log file holds. Its number is the first line of the file. */
export enum HardwareTransportType {
  Ant = 0,
  CoreBluetooth = 1,
  Bluegiga = 2,
  Windows10 = 3,
  Android = 4,
}

/** A type of radio whose traffic has its own log files. `name` is the name of their folder and the prefix of their names. */
export interface LoggedRadio {
  readonly name: string
  readonly transport: HardwareTransportType
}

const largestFile = 5_242_880
const flushEveryMs = 200

interface OpenLog {
  readonly path: string
  size: number
}

/**
 * Writes device traffic to log files for support, if the member's settings allow it. This happens in the background and
 * never delays a radio.
 */
export class SupplementalLogFile {
  #file: OpenLog | null = null
  #lines: string[] = []
  /** Settles when everything so far has been written to the log file. The next write waits for it. */
  #writes = Promise.resolve()

  constructor(
    private readonly radio: LoggedRadio,
    private readonly files: Pick<FileSystem, 'append'>,
    private readonly settings: Pick<MemberSettingService, 'memberId' | 'value'>,
    private readonly inUse: DeviceLogsInUseRegistry,
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
    bus: MessageBus,
  ) {
    // Start a new log file for each member who signs in.
    reaction(
      () => [settings.memberId, this.isEnabled],
      () => this.closeLogFile(),
    )
    for (const type of [MessageType.StartNewLogFile, MessageType.RequestCompleteLogs]) bus.subscribe(type, () => this.closeLogFile())
  }

  get isEnabled(): boolean {
    return this.settings.value(MemberSettingKey.RecordDevices)
  }

  write(line: string) {
    if (!this.isEnabled) return
    this.#file ??= this.#openLogFile()
    if (this.#lines.length === 0) this.clock.after(flushEveryMs, () => this.#flush())
    this.#lines.push(line)
  }

  /** Closes the current log file. The next logged line starts a new one. */
  closeLogFile() {
    this.#flush()
    if (this.#file) this.inUse.releaseOnceWritten(this.#file.path, this.#writes)
    this.#file = null
  }

  #openLogFile(): OpenLog {
    const { name, transport } = this.radio
    const folder = `${logFolder}/${name}`
    const fileName = `${name}_${logFileName({ id: newTickId(this.clock.now()), memberId: this.settings.memberId ?? undefined })}`
    this.log.log(`Supplemental log opened: ${folder}:${fileName}`)
    const file = { path: `${folder}/${fileName}`, size: 0 }
    this.inUse.add(file.path)
    this.#append(file, `${transport}\n`)
    return file
  }

  #flush() {
    const file = this.#file
    if (!file || this.#lines.length === 0) return
    this.#append(file, `${this.#lines.splice(0).join('\n')}\n`)
    if (file.size >= largestFile) this.closeLogFile()
  }

  #append(file: OpenLog, text: string) {
    file.size += text.length
    this.#writes = this.#writes
      .then(() => this.files.append(file.path, text))
      .catch((error) => this.log.log(`Supplemental log write failed: ${file.path}`, error))
  }
}
