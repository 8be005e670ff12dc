import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { config } from '../core/config'
import { describeErrorMessage } from '../core/logging/errors'
import { logFolder } from '../core/logging/log-files'
import { fullLocale } from '../core/system-info'
import { Locale } from '../enums/member'
import { i18n, translate } from '../members/locale/catalog'
import { app } from '../platform/main/app'
import { MissingBrowser } from '../platform/main/browser'
import { RunsSilently } from '../platform/main/lock'
import { messages } from './messages'

/** Warns of a disk that is almost full. Resolves when the user has closed the message. */
export async function tellAlmostFullDisk(dataDirectory: string) {
  activateLanguage(dataDirectory)
  await app.ask(config.productName, `${translate(messages.almostFullDisk)}\n\n${dirname(dataDirectory)}`, [translate(messages.okay)])
}

/** Says why the application can't start and what the user can do about it, then ends it. */
export async function tellFailedStart(error: unknown, dataDirectory: string) {
  activateLanguage(dataDirectory)
  const text = [translate(messages.cantStart), ...explain(error, dataDirectory)].join('\n\n')
  // The user may have another browser, which can show where to get a suitable one.
  if (error instanceof MissingBrowser) await app.openExternal(error.remedy).catch(() => {})
  await app.endFailedStart(config.productName, text, translate(messages.quit))
}

function explain(error: unknown, dataDirectory: string): string[] {
  if (error instanceof MissingBrowser) return [translate(messages.noBrowser)]
  if (error instanceof RunsSilently) return [translate(messages.runsSilently, { processId: error.processId })]
  const reason = describeErrorMessage(error)
  const advice = adviceFor(error)
  return advice
    ? [translate(advice), dirname(dataDirectory), reason]
    : [reason, translate(messages.log, { folder: join(dataDirectory, logFolder) })]
}

/** Advice for problems that users can solve themselves. */
function adviceFor(error: any): string | undefined {
  if (!error) return
  if (/^(ENOSPC|EDQUOT|SQLITE_FULL)/.test(error.code)) return messages.fullDisk
  if (/^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(error.code)) return messages.noAccess
  return adviceFor(error.cause)
}

function activateLanguage(dataDirectory: string) {
  i18n.activate(lastLanguage(dataDirectory) ?? systemLanguage())
}

const isLocale = (code: unknown): code is Locale => Object.values<unknown>(Locale).includes(code)

/** Language of the windows at the last start. Undefined if the database can't be read, which may be why the application can't start. */
function lastLanguage(dataDirectory: string): Locale | undefined {
  try {
    const database = new Database(join(dataDirectory, 'container.sqlite'), { readonly: true, fileMustExist: true })
    const value = database.prepare("SELECT value FROM GlobalSetting WHERE id = 'last-used-locale'").pluck().get()
    database.close()
    return isLocale(value) ? value : undefined
  } catch {
    return undefined
  }
}

function systemLanguage(): Locale {
  const language = fullLocale(app.locale())
  return isLocale(language) ? language : Locale.English
}
