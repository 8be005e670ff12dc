import { basename } from 'node:path'
import type { CancellationToken } from '../../api/http/cancellation'
import { MessageType } from '../../core/bus/message-type'
import { FailedArchiveCleaner, failedArchives } from '../../core/logging/failed-archive-cleaner'
import { logFolder } from '../../core/logging/log-files'
import { trackedAction } from '../../core/tracked-action'
import { SyncContext } from '../actions/unit'
import { ChunkedUploader, UploadResult } from './chunked-upload'

const target = {
  path: 'v2/applicationlogs',
  maxSize: 73_400_320,
  tag: 'ArchivedLogsUpload',
  subject: 'uploader',
  isAccepted: (status: number) => status >= 200 && status <= 299,
  isUnknownWithoutParts: true,
}

/** Uploads archives of log files, one in each run. An archive that the web service refuses stays on this computer for a week. */
export class LogArchiveUploader extends SyncContext {
  async execute(cancelToken: CancellationToken) {
    const { fileSystem, messageBus } = this.context
    const names = (await fileSystem.exists(logFolder)) ? await fileSystem.getFiles(logFolder) : []
    const pending = names.filter((name) => name.endsWith(`_${this.member.id}.zip`)).map((name) => `${logFolder}/${name}`)
    this.log(`uploader: pending archives ${pending.join(', ')}`)
    for (const [at, archive] of pending.entries()) {
      await this.#upload(archive, cancelToken)
      if (await fileSystem.exists(archive)) continue
      // Asks for another run if the first archive is done. If it couldn't be uploaded, another run would only try the same archive again.
      if (at === 0) await messageBus.publish({ type: MessageType.ArchiveUpload })
      return
    }
  }

  async #upload(archive: string, cancelToken: CancellationToken) {
    const { fileSystem, throttle } = this.context
    await throttle.wait()
    const result = await new ChunkedUploader(this.context, target).upload(archive, basename(archive), cancelToken)
    if (result === UploadResult.Success || result === UploadResult.AlreadyExists) await fileSystem.delete(archive)
    else if (result !== UploadResult.InvalidResponse) await this.#giveUp(archive)
  }

  async #giveUp(archive: string) {
    const { fileSystem, messageBus } = this.context
    this.log(`uploader: Failed to upload log archive, moving to purge location ${archive}`)
    await fileSystem.mkdir(failedArchives)
    await fileSystem.rename(archive, `${failedArchives}/${basename(archive)}`)
    await messageBus.publish(trackedAction('ArchiveUploadFailed', { fileName: await fileSystem.resolve(archive) }))
  }
}

/** Deletes archives of log files that the web service refused more than a week ago. */
export class FailedArchivePurge extends SyncContext {
  execute() {
    return this.context.container.get(FailedArchiveCleaner).purgeFailedLogArchives()
  }
}
