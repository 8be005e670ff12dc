import { roundLevel } from '../../../domain/progression/zones'
import { Locale } from '../../../enums/member'
import { type PaletteColor, pickForMode, type ThemeMode } from '../tokens'

/** Formats a level with one decimal: "5.0". */
export const formatLevel = (value: number, locale: string = Locale.English): string =>
  roundLevel(value).toLocaleString(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

/** Formats the change of a level with its sign and at most one decimal: "+0.7", "-1", "±0". */
export function formatLevelChange(value: number, locale: string = Locale.English): string {
  const change = roundLevel(value)
  const sign = change > 0 ? '+' : change < 0 ? '-' : change === 0 ? '±' : ''
  return sign + Math.abs(change).toLocaleString(locale, { maximumFractionDigits: 1 })
}

/** Text colour for the change of a level: green if the rounded level rises, otherwise grey. The shade is readable in the given theme. */
export const levelChangeColor = (value: number, mode?: ThemeMode): PaletteColor =>
  pickForMode(roundLevel(value) > 0 ? ({ light: 'green1', dark: 'green3' } as const) : ({ light: 'grey4', dark: 'grey12' } as const), mode)
