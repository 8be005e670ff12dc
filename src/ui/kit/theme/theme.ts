import { Settings, type Zone } from 'luxon'
import { use } from 'react'
import { Locale } from '../../../enums/member'
import type { ProgressionId } from '../../../enums/progression'
import { ThemeMode } from '../tokens'
import { createSharedContext } from './shared-context'
import { englishStrings, type TranslatableStrings } from './strings'

/** The theme of all components: light or dark colours, language and time zone. */
export interface ThemeValue {
  mode: ThemeMode
  isDarkMode: boolean
  isLightMode: boolean
  /** Asks the component around the theme's provider to make the theme light or dark. */
  setMode: (mode: ThemeMode) => void
  /** Locale for dates and numbers. */
  locale: Locale
  /** Time zone in which dates are shown. */
  zone: Zone
  translatableStrings: TranslatableStrings
  getProgressionName: (zone: ProgressionId) => string
}

type ThemeChoices = Pick<ThemeValue, 'mode' | 'setMode' | 'locale' | 'zone' | 'translatableStrings'>

export const themeValue = (choices: ThemeChoices): ThemeValue => ({
  ...choices,
  isDarkMode: choices.mode === ThemeMode.Dark,
  isLightMode: choices.mode === ThemeMode.Light,
  getProgressionName: (zone) => choices.translatableStrings.progressionNames[zone],
})

export const ThemeContext = createSharedContext(
  'ThemeContext.v1',
  themeValue({
    mode: ThemeMode.Light,
    setMode: () => {},
    locale: Locale.English,
    zone: Settings.defaultZone,
    translatableStrings: englishStrings,
  }),
)

/** React hook that returns the theme of the nearest `ThemeProvider`. */
export const currentTheme = () => use(ThemeContext)
