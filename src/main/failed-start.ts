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

/** Advice for the user if they can solve the problem that keeps the application from starting. Otherwise undefined. */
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

/**
 * Language that the application had when it last ran. Undefined if the database can't be read, which may be why the application can't
 * start.
 */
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
