import type { DateTime } from 'luxon'
import type { DbContext } from '../db/context'
import { dateInZoneFromUtc } from '../domain/helpers/dates'

/** The day's midnight where the member lives, in their language. Without a member it stays in UTC. */
export function shownDay(day: DateTime, { timezoneId, translationService }: Partial<DbContext> = {}): DateTime {
  return timezoneId ? dateInZoneFromUtc(day, timezoneId).setLocale(translationService!.selectedLanguage) : day
}
