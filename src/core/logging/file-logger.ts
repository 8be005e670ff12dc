import * as fs from 'node:fs'
import { DateTime } from 'luxon'
import type { MessageBus } from '../bus/message-bus'
import { MessageType } from '../bus/message-type'
import { systemClock } from '../clock'
import type { NodeFileSystem } from '../files/node-file-system'
import type { SystemInfoProvider } from '../system-info'
import { type CompletedLog, logFileName, logFolder, newTickId, parseLogFilePath } from './log-files'

const maxLogFileSize = 5_242_880
const maxWaitingLines = 500
const maxWaitingLength = 1_000_000

const pathOf = (file: { id: string; memberId?: number }) => `${logFolder}/${logFileName(file)}`

interface LogFile {
  id: string
  memberId?: number
  path: string
  /** The log file's first line, which is written together with the next one; empty once it's in the file. */
  header: string
  descriptor?: number
  size: number
}

/**
 * Writes the log lines of all processes into files of the data directory. Only the main process has a `FileLogger`.
 *
 * `writeLogLine` returns after the line was handed to the operating system, so that the line survives a crash of the main process. Lines
 * that can't be written, on a full disk for example, are kept and written later.
 */
export class FileLogger {
  #current: LogFile | undefined
  #locale: string
  #waiting: string[] = []
  #dropped = 0
  #troubled = false

  constructor(
    private readonly systemInfo: SystemInfoProvider,
    private readonly messageBus: MessageBus,
    private readonly fileSystem: NodeFileSystem,
    /** Called with the error when log lines can't be written any more. After that, it's only called again once a line could be written. */
    private readonly onFailure: (error: unknown) => void = (error) => console.error('The log can not be written:', error),
    private readonly clock = systemClock,
  ) {
    this.#locale = systemInfo.systemLocale
    messageBus.subscribe(MessageType.WriteLog, ({ tag, message, indexWithLogEntries }) =>
      this.writeLogLine(tag, message, indexWithLogEntries),
    )
    messageBus.subscribe(MessageType.LocaleChanged, ({ locale }) => {
      this.writeLogLine('FileLogger', `Locale changed from ${this.#locale} to ${locale}`, false)
      this.#locale = locale
    })
    messageBus.subscribe(MessageType.StartNewLogFile, () => this.startNewLogFile())
    messageBus.subscribe(MessageType.DidLogin, ({ id }) => this.#startFile(id))
    messageBus.subscribe(MessageType.RequestLogout, () => this.#startFile())
    messageBus.subscribe(MessageType.RequestAppLogUpload, ({ id }) => this.#startFile(id))
    messageBus.subscribe(MessageType.RequestCompleteLogs, () => void this.#publishCompletedLogs())
  }

  /**
   * Starts the first log file. Until this call, lines are written to the console only, because the application's start may still empty the
   * data directory.
   */
  init() {
    this.messageBus.subscribe(MessageType.RequestAppLogsInUse, (_, reply) =>
      reply?.({ type: MessageType.AppLogsInUse, names: this.namesInUse() }),
    )
    this.#startFile()
  }

  /** Continues the log in a new file for the same member, so that the previous file is complete and can be uploaded. */
  startNewLogFile() {
    this.#startFile(this.#current?.memberId)
  }

  /**
   * Writes a line to the log. `indexed` tells the log service whether to make the line searchable; null leaves the decision to the service.
   */
  writeLogLine(tag: string, message: string, indexed: boolean | null = null) {
    const file = this.#current
    if (!file) return
    this.#writeOrWait(file, this.#line(tag, message, indexed))
    if (file.size >= maxLogFileSize) this.startNewLogFile()
  }

  /** Returns the names of log files to which lines are still written, so that they aren't archived yet. */
  namesInUse(): string[] {
    return this.#current ? [logFileName(this.#current)] : []
  }

  /** Returns all log files that are complete, including those of devices. Throws when there is no log folder. */
  async getCompletedLogs(): Promise<CompletedLog[]> {
    const paths = await this.fileSystem.getFilesNonLocked(logFolder)
    return paths.map(parseLogFilePath).filter(({ name }) => name !== this.#current?.id)
  }

  async #publishCompletedLogs() {
    try {
      await this.messageBus.publish({ type: MessageType.CompleteLogs, logs: await this.getCompletedLogs() })
    } catch {
      // Without a log folder, there are no logs to publish.
    }
  }

  #startFile(memberId?: number) {
    const previous = this.#current
    const id = newTickId(this.clock.now())
    const next: LogFile = { id, memberId, path: pathOf({ id, memberId }), header: this.#header(), size: 0 }
    this.#current = next
    if (!previous) return void this.#write(next, '')

    this.#write(previous, this.#line('FileLogger', `Logging will continue in log file ${id}`, false))
    this.#attempt(() => previous.descriptor && fs.closeSync(previous.descriptor))
    this.#writeOrWait(next, this.#line('FileLogger', `Logging continued from log file ${previous.id}`, false))
    // The log lines before a member's sign-in belong to this member's logs, so the file gets the member's id.
    if (previous.descriptor && previous.memberId === undefined && memberId !== undefined)
      this.#attempt(() => this.fileSystem.renameSync(previous.path, pathOf({ id: previous.id, memberId })))
  }

  /** Runs `work` and reports its failure instead of throwing it: a sign-in or sign-out must not fail because of a log file. */
  #attempt(work: () => void) {
    try {
      work()
    } catch (error) {
      this.onFailure(error)
    }
  }

  #writeOrWait(file: LogFile, line: string) {
    if (this.#write(file, line)) return
    this.#waiting.push(line)
    const length = () => this.#waiting.reduce((sum, { length }) => sum + length, 0)
    while (this.#waiting.length > maxWaitingLines || (this.#waiting.length > 1 && length() > maxWaitingLength)) {
      this.#waiting.shift()
      this.#dropped++
    }
  }

  /** Writes the line to the log file, after all lines that couldn't be written before. Returns whether it succeeded. */
  #write(file: LogFile, line: string): boolean {
    const lines = this.#dropped === 1 ? 'line' : 'lines'
    const notice = this.#dropped && this.#line('LogDrop', `${this.#dropped} log ${lines} discarded, could not be written`, null)
    try {
      this.#append(file, [file.header, notice || '', ...this.#waiting, line].join(''))
    } catch (error) {
      const known = this.#troubled
      // Set this before the call of `onFailure`: it may write to this log, and would otherwise be called again when that fails, too.
      this.#troubled = true
      if (!known) this.onFailure(error)
      return false
    }
    file.header = ''
    this.#waiting = []
    this.#dropped = 0
    this.#troubled = false
    return true
  }

  #append(file: LogFile, text: string) {
    file.descriptor ??= fs.openSync(this.fileSystem.resolveSync(file.path), 'a')
    try {
      fs.appendFileSync(file.descriptor, text)
    } catch (error) {
      // A full disk may store only the first half of a line: remove it.
      fs.ftruncateSync(file.descriptor, file.size)
      throw error
    }
    file.size += Buffer.byteLength(text)
  }

  #line(tag: string, message: string, indexed: boolean | null) {
    const mark = indexed === null ? '?' : indexed ? '+' : '-'
    const time = DateTime.fromMillis(this.clock.now()).toFormat('MM/dd/yyyy hh:mm:ss.SSS a', { locale: 'en-US' })
    return `${mark} ${time}\t(Thread 1)\t${tag}\t${message}\n`
  }

  #header() {
    const { systemInfo } = this
    const items = {
      channel: systemInfo.appChannel,
      commit: systemInfo.gitCommitHash,
      culture: `${systemInfo.systemLocale};${this.#locale}`,
      device: `${systemInfo.deviceName}; ${systemInfo.deviceIdiom}`,
      os: systemInfo.os,
      osVersion: systemInfo.osVersion,
      platform: systemInfo.platform,
      version: systemInfo.appVersion,
      timezone: systemInfo.timezone,
    }
    const text = Object.entries(items).map(([key, value]) => `${key}:${value.replace(/\r\n|\r|\n/g, '[nl]').replaceAll('\t', '[tab]')}`)
    return this.#line('FileLogger', text.join(', '), null)
  }
}
