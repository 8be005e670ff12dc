import type { Zone } from 'luxon'
import { Locale } from '../../../../enums/member'

/** How dates are typed: English-speaking members write the month first only in the United States. */
export const dateLocale = (locale: Locale, zone: Zone): string => (locale === Locale.English && !isInUnitedStates(zone) ? 'en-GB' : locale)

const unitedStates = new Intl.Locale('en-US') as Intl.Locale & { getTimeZones(): string[] }

function isInUnitedStates({ isValid, isUniversal, name }: Zone): boolean {
  if (!isValid || isUniversal) return false
  // Some zones have several names, of which the browser lists one.
  const { timeZone } = new Intl.DateTimeFormat('en', { timeZone: name }).resolvedOptions()
  return unitedStates.getTimeZones().includes(timeZone)
}

/** Patterns for Luxon and for the reader. */
export function dateFormat(locale: string) {
  const numeric = { year: 'numeric', month: '2-digit', day: '2-digit' } as const
  const parts = new Intl.DateTimeFormat(locale, numeric).formatToParts()
  const pattern = (fields: Record<string, string>) => parts.map(({ type, value }) => fields[type] ?? value.trim()).join('')
  return {
    /** "DD/MM/YYYY" */
    placeholder: pattern({ year: 'YYYY', month: 'MM', day: 'DD' }),
    shown: pattern({ year: 'yyyy', month: 'MM', day: 'dd' }),
    /** Takes "1/2/2026" as well as "01/02/2026". */
    typed: pattern({ year: 'yyyy', month: 'M', day: 'd' }),
  }
}
