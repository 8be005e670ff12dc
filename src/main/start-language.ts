import Database from 'better-sqlite3'
import { fullLocale } from '../core/system-info'
import { isLocale, Locale } from '../enums/member'
import { app } from '../platform/main/app'

/** Language in which the application starts: the one that was last used or, at the first start, the system's. */
export const startLanguage = (databaseFile: string): Locale => lastLanguage(databaseFile) ?? systemLanguage()

/** Language that the application last had. Undefined at the first start, and if the database can't be read. */
function lastLanguage(databaseFile: string): Locale | undefined {
  try {
    const database = new Database(databaseFile, { readonly: true, fileMustExist: true })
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
