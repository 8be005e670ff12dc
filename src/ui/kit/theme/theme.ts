import { Settings, type Zone } from 'luxon'
import { use } from 'react'
import { Locale } from '../../../enums/member'
import type { ProgressionId } from '../../../enums/progression'
import { ThemeMode } from '../tokens'
import { createSharedContext } from './shared-context'
import { englishStrings, type TranslatableStrings } from './strings'

/** What every component of the kit reads: its colours, language and zone. */
export interface ThemeValue {
  mode: ThemeMode
  isDarkMode: boolean
  isLightMode: boolean
  /** Asks the provider's owner for another mode. */
  setMode: (mode: ThemeMode) => void
  /** Of dates and numbers. */
  locale: Locale
  /** In which dates are shown. */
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

/** The nearest provider's theme, for use in a component. */
export const currentTheme = () => use(ThemeContext)
