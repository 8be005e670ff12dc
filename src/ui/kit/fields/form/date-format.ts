import type { Zone } from 'luxon'
import { Locale } from '../../../../enums/member'

/** The locale by which dates are written. In English, the month comes first only if the time zone is in the United States. */
export const dateLocale = (locale: Locale, zone: Zone): string => (locale === Locale.English && !isInUnitedStates(zone) ? 'en-GB' : locale)

const unitedStates = new Intl.Locale('en-US') as Intl.Locale & { getTimeZones(): string[] }

function isInUnitedStates({ isValid, isUniversal, name }: Zone): boolean {
  if (!isValid || isUniversal) return false
  // Some time zones have several names. This gives the one that is in the browser's list of time zones.
  const { timeZone } = new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions()
  return unitedStates.getTimeZones().includes(timeZone)
}

/** How dates are written in a locale: patterns for the date library Luxon, and a hint for the member. */
export function dateFormat(locale: string) {
  const numeric = { year: 'numeric', month: '2-digit', day: '2-digit' } as const
  const parts = new Intl.DateTimeFormat(locale, numeric).formatToParts()
  const pattern = (fields: Record<string, string>) => parts.map(({ type, value }) => fields[type] ?? value.trim()).join('')
  return {
    /** Hint in an empty date field, such as "DD/MM/YYYY". */
    placeholder: pattern({ year: 'YYYY', month: 'MM', day: 'DD' }),
    shown: pattern({ year: 'yyyy', month: 'MM', day: 'dd' }),
    /** Pattern for dates that the member types. It accepts "1/2/2026" as well as "01/02/2026". */
    typed: pattern({ year: 'yyyy', month: 'M', day: 'd' }),
  }
}
