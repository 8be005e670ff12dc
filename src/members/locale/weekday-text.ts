import { Info } from 'luxon'
import { Locale } from '../../enums/member'
import { displayLanguage } from './catalog'

/**
 * Returns short names of the weekdays for the heads of calendar columns, Monday first. In Portugal, the short names are whole words, so
 * they are cut.
 */
export function shortWeekdays(): string[] {
  const locale = displayLanguage()
  const names = Info.weekdays('short', { locale })
  return locale === Locale.PortuguesePt ? names.map((name) => name.slice(0, 3)) : names
}

/** Returns names of the weekdays with two letters, or as many as are needed to tell them apart. */
export function briefWeekdays(): string[] {
  const names = shortWeekdays()
  const cut = (length: number): string[] => {
    const brief = names.map((name) => name.slice(0, length))
    return new Set(brief).size < names.length ? cut(length + 1) : brief
  }
  return cut(2)
}
