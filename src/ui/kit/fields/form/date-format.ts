import type { Zone } from 'luxon'
import { Locale } from '../../../../enums/member'

/** The locale for dates. English puts the month first only in the United States. */
export const dateLocale = (locale: Locale, zone: Zone): string => (locale === Locale.English && !isInUnitedStates(zone) ? 'en-GB' : locale)

const unitedStates = new Intl.Locale('en-US') as Intl.Locale & { getTimeZones(): string[] }

function isInUnitedStates({ isValid, isUniversal, name }: Zone): boolean {
  if (!isValid || isUniversal) return false
  // Some time zones have several names, of which the browser lists only one.
  const { timeZone } = new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions()
  return unitedStates.getTimeZones().includes(timeZone)
}

/** Date patterns of a locale, for Luxon and as a hint for the member. */
export function dateFormat(locale: string) {
  const numeric = { year: 'numeric', month: '2-digit', day: '2-digit' } as const
  const parts = new Intl.DateTimeFormat(locale, numeric).formatToParts()
  const pattern = (fields: Record<string, string>) => parts.map(({ type, value }) => fields[type] ?? value.trim()).join('')
  return {
    /** Hint in an empty date field, such as "DD/MM/YYYY". */
    placeholder: pattern({ year: 'YYYY', month: 'MM', day: 'DD' }),
    shown: pattern({ year: 'yyyy', month: 'MM', day: 'dd' }),
    /** Pattern for typed dates. Accepts "1/2/2026" as well as "01/02/2026". */
    typed: pattern({ year: 'yyyy', month: 'M', day: 'd' }),
  }
}
