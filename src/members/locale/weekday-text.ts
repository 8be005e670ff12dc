import { Info } from 'luxon'
import { Locale } from '../../enums/member'
import { displayLanguage } from './catalog'

/** Short enough for a column each, Monday first. Portugal's own short names are whole words. */
export function shortWeekdays(): string[] {
  const locale = displayLanguage()
  const names = Info.weekdays('short', { locale })
  return locale === Locale.PortuguesePt ? names.map((name) => name.slice(0, 3)) : names
}

/** Two letters each, or as many as tell them apart. */
export function briefWeekdays(): string[] {
  const names = shortWeekdays()
  const cut = (length: number): string[] => {
    const brief = names.map((name) => name.slice(0, length))
    return new Set(brief).size < names.length ? cut(length + 1) : brief
  }
  return cut(2)
}
