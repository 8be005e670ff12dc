import { basename, relative } from 'node:path'
import { ZipFile } from 'yazl'
import { type CancellationToken, isCancellation, orCancelled } from '../../api/http/cancellation'
import { MessageType } from '../../core/bus/message-type'
import { type CompletedLog, logFolder, newTickId, parseLogFilePath } from '../../core/logging/log-files'
import { SyncContext } from '../actions/unit'

/** Highest number of log files in an archive. With more, the archive would be too large and packing it would take too long. */
const batchSize = 10

const wait = { timeout: 5 }

/** Packs log files that are complete into archives, which support can read. Each run makes one archive. */
export class LogArchiver extends SyncContext {
  async execute(cancelToken: CancellationToken) {
    this.log('Compressing pending logs')
    // Asks the programs for Bluetooth and ANT+ to close their log files.
    await this.context.messageBus.publish({ type: MessageType.RequestCompleteLogs })
    const logs = await this.#finishedLogs(cancelToken)
    const batch = logs.slice(0, batchSize)
    if (batch.length === 0) return
    cancelToken.throwIfAborted()
    const packed = await this.#pack(batch)
    if (packed.length === 0) return
    const { fileSystem, messageBus, throttle } = this.context
    let areGone = true
    for (const { path } of packed) {
      this.log(`compressor cleaning up archived logs at location ${path}`)
      areGone = (await fileSystem.delete(path)) && areGone
    }
    await throttle.wait()
    // Asks for another run if there are more log files, so that urgent sync jobs can come first. It doesn't if a packed file couldn't be
    // deleted: the same file would be packed for ever.
    await messageBus.publish({ type: areGone && logs.length > batchSize ? MessageType.ArchiveLogs : MessageType.ArchiveUpload })
  }

  async #finishedLogs(cancelToken: CancellationToken): Promise<CompletedLog[]> {
    const { fileSystem } = this.context
    const paths = (await fileSystem.exists(logFolder)) ? await fileSystem.getFilesNonLocked(logFolder) : []
    const logs = paths.filter((path) => path.endsWith(`_${this.member.id}.log`)).map(parseLogFilePath)
    const ours = logs.filter(({ type }) => !type)
    const ofDevices = logs.filter(({ type }) => type)
    return [
      ...(await this.#withoutThoseInUse(ours, MessageType.RequestAppLogsInUse, cancelToken)),
      ...(await this.#withoutThoseInUse(ofDevices, MessageType.RequestDeviceLogsInUse, cancelToken)),
    ]
  }

  /** Leaves out log files to which a process is still writing. If a process doesn't say which these are, all are left out. */
  async #withoutThoseInUse(
    logs: CompletedLog[],
    type: typeof MessageType.RequestAppLogsInUse | typeof MessageType.RequestDeviceLogsInUse,
    cancelToken: CancellationToken,
  ): Promise<CompletedLog[]> {
    if (logs.length === 0) return []
    try {
      const answer = await orCancelled(this.context.messageBus.publish({ type }, { wait }), cancelToken)
      const inUse = ('names' in answer ? answer.names : answer.paths).map((path) => basename(path))
      return logs.filter(({ path }) => !inUse.includes(basename(path)))
    } catch (error) {
      if (isCancellation(error)) throw error
      this.log(`${type} message failed; those logs held back from this archive`)
      this.log(error)
      return []
    }
  }

  /** Packs log files into an archive. Answers those that it contains. */
  async #pack(logs: readonly CompletedLog[]): Promise<CompletedLog[]> {
    const { fileSystem } = this.context
    const folder = await fileSystem.resolve(logFolder)
    const zip = new ZipFile()
    const packed: CompletedLog[] = []
    for (const log of logs) {
      try {
        zip.addBuffer(Buffer.from(await fileSystem.readRaw(log.path)), relative(folder, log.path))
        packed.push(log)
      } catch (error) {
        this.log(error)
      }
    }
    zip.end()
    if (packed.length > 0)
      await fileSystem.write(`${logFolder}/${newTickId()}_${this.member.id}.zip`, zip.outputStream as AsyncIterable<Buffer>)
    return packed
  }
}
