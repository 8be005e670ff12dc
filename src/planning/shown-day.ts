import type { DateTime } from 'luxon'
import type { DbContext } from '../db/context'
import { dateInZoneFromUtc } from '../domain/helpers/dates'

/**
 * Midnight of a day in the member's time zone. Texts made from it are in the member's language. If nobody is signed in, the day stays in
 * UTC.
 */
export function shownDay(day: DateTime, { timezoneId, translationService }: Partial<DbContext> = {}): DateTime {
  return timezoneId ? dateInZoneFromUtc(day, timezoneId).setLocale(translationService!.selectedLanguage) : day
}
