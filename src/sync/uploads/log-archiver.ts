import { basename, relative } from 'node:path'
import { ZipFile } from 'yazl'
import { type CancellationToken, isCancellation, orCancelled } from '../../api/http/cancellation'
import { MessageType } from '../../core/bus/message-type'
import { type CompletedLog, logFolder, newTickId, parseLogFilePath } from '../../core/logging/log-files'
import { SyncContext } from '../actions/unit'

/** Highest number of logs in an archive. With more, the archive would be too large and the run too long. */
const batchSize = 10

const wait = { timeout: 5 }

/** Packs the member's finished logs into archives that support can read. Each run makes one archive. */
export class LogArchiver extends SyncContext {
  async execute(cancelToken: CancellationToken) {
    this.log('Compressing pending logs')
    // Makes the device programs close their logs.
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
    // Packs further logs in another run, so that urgent jobs can run in between. If a log couldn't be deleted, that would never end.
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

  /** Leaves out logs that a process is still writing. If the process doesn't answer, all logs are left out. */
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

  /** Answers the logs that are in the archive. */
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
