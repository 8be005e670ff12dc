import { dirname, join } from 'node:path'
import { config } from '../core/config'
import { describeErrorMessage } from '../core/logging/errors'
import { logFolder } from '../core/logging/log-files'
import { app } from '../platform/app'
import { MissingBrowser } from '../platform/browser'

/** Says why the application can't start and what the user can do about it, then ends it. */
export async function tellFailedStart(error: unknown, dataDirectory: string) {
  const reason = describeErrorMessage(error)
  const advice = adviceFor(error)
  const more = advice
    ? `${advice}\n\n${dirname(dataDirectory)}\n\n${reason}`
    : `${reason}\n\nThe log is in ${join(dataDirectory, logFolder)}.`
  // The other browser that the user has can show it.
  if (error instanceof MissingBrowser) await app.openExternal(error.remedy).catch(() => {})
  await app.endFailedStart(config.productName, `${config.productName} can't start. ${more}`)
}

/** For what users can mend themselves. */
function adviceFor(error: any): string | undefined {
  if (!error) return
  if (/^(ENOSPC|EDQUOT|SQLITE_FULL)/.test(error.code)) return 'The disk with its data is full. Make some room there, then start it again.'
  if (/^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(error.code))
    return 'It may not write to the folder with its data. Give yourself the right to write there, also to all that it holds, then start it again.'
  return adviceFor(error.cause)
}
