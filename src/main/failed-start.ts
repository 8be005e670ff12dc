import { dirname, join } from 'node:path'
import { config } from '../core/config'
import { FileSystem } from '../core/files/file-system'
import { describeErrorMessage } from '../core/logging/errors'
import { logFolder } from '../core/logging/log-files'
import { DataArchive } from '../db/data-archive'
import { StoredCredentials } from '../members/credential-storage'
import { i18n, translate } from '../members/locale/catalog'
import { machine } from '../platform/machine'
import { app } from '../platform/main/app'
import { MissingBrowser } from '../platform/main/browser'
import { RunsSilently } from '../platform/main/lock'
import { messages as support } from '../ui/settings/support/messages'
import { messages as shell } from '../ui/shell/messages'
import { messages } from './messages'
import { startLanguage } from './start-language'

/** Shows the message that the disk is almost full. Resolves when the user has closed it. */
export async function tellAlmostFullDisk(dataDirectory: string) {
  activateLanguage(dataDirectory)
  await app.ask(config.productName, `${translate(messages.almostFullDisk)}\n\n${dirname(dataDirectory)}`, [translate(messages.okay)])
}

/** Tells the user why the application can't start and what they can do about it, then ends the application. */
export async function tellFailedStart(error: unknown, dataDirectory: string) {
  activateLanguage(dataDirectory)
  const text = [translate(messages.cantStart), ...explain(error, dataDirectory)].join('\n\n')
  // Opens the page where a suitable browser can be downloaded. Another browser on this computer may be able to show it.
  if (error instanceof MissingBrowser) await app.openExternal(error.remedy).catch(() => {})
  const quit = translate(messages.quit)
  const buttons = isDamaged(error) ? [translate(support.clearData), quit] : [quit]
  await app.endFailedStart(text, async () => {
    const chosen = await app.ask(config.productName, text, buttons)
    if (buttons[chosen] !== quit) await clearData()
  })
}

/** Asks whether the data may be deleted, and starts the application again without them. The support team gets an archive of them. */
async function clearData() {
  const question = `${translate(support.areYouSure)}\n\n${translate(support.aboutClearing)}`
  if ((await app.ask(config.productName, question, [translate(support.clearData), translate(support.cancel)])) !== 0) return
  try {
    const archive = new DataArchive(new FileSystem(), machine.sqlite)
    await archive.pack(new StoredCredentials().readMemberId() ?? 0)
    await archive.clearAtNextStart()
    app.relaunch()
  } catch (error) {
    console.error(error)
    await app.ask(config.productName, translate(shell.backupFailed), [translate(messages.quit)])
  }
}

/** Whether the application can't start because the database is damaged or empty. */
const isDamaged = (error: any): boolean => Boolean(error) && (/^SQLITE_(CORRUPT|ERROR|NOTADB)/.test(error.code) || isDamaged(error.cause))

function explain(error: unknown, dataDirectory: string): string[] {
  if (error instanceof MissingBrowser) return [translate(messages.noBrowser)]
  if (error instanceof RunsSilently) return [translate(messages.runsSilently, { processId: error.processId })]
  const reason = describeErrorMessage(error)
  const advice = adviceFor(error)
  return advice
    ? [translate(advice), dirname(dataDirectory), reason]
    : [reason, translate(messages.log, { folder: join(dataDirectory, logFolder) })]
}

/** Advice for the user if they can solve the problem that keeps the application from starting. Otherwise undefined. */
function adviceFor(error: any): string | undefined {
  if (!error) return
  if (/^(ENOSPC|EDQUOT|SQLITE_FULL)/.test(error.code)) return messages.fullDisk
  if (/^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(error.code)) return messages.noAccess
  return adviceFor(error.cause)
}

function activateLanguage(dataDirectory: string) {
  i18n.activate(startLanguage(join(dataDirectory, 'container.sqlite')))
}
