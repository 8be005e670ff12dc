import { DateTime } from 'luxon'
import { systemClock } from '../clock'
import type { FileSystem } from '../files/file-system'
import type { TaggedLogger } from './tagged-logger'

/** The folder for archives of logs that could not be uploaded. They are kept for a week in case support asks for them. */
export const failedArchives = 'log_purge/failed'

/** Deletes archives of logs that couldn't be uploaded, a week after they were made. */
export class FailedArchiveCleaner {
  constructor(
    private readonly fileSystem: Pick<FileSystem, 'exists' | 'getFilesWithDate' | 'delete'>,
    private readonly log: TaggedLogger,
    private readonly clock = systemClock,
  ) {}

  /** Deletes archives of logs that couldn't be uploaded: those older than a week, or all of them with `skipDates`. Never throws. */
  async purgeFailedLogArchives(skipDates = false): Promise<void> {
    try {
      if (!(await this.fileSystem.exists(failedArchives))) return
      const weekAgo = DateTime.fromMillis(this.clock.now()).minus({ days: 7 }).toMillis()
      const archives = await this.fileSystem.getFilesWithDate(failedArchives, skipDates)
      for (const { path, date } of archives) {
        if (date && date.getTime() >= weekAgo) continue
        this.log.log('Deleting failed log archive file', path)
        await this.fileSystem.delete(path)
      }
    } catch (error) {
      this.log.log('Failed to purge old failed logs', error)
    }
  }
}
