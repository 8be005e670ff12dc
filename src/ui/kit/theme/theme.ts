import { Settings, type Zone } from 'luxon'
import { use } from 'react'
import { Locale } from '../../../enums/member'
import type { ProgressionId } from '../../../enums/progression'
import { ThemeMode } from '../tokens'
import { createSharedContext } from './shared-context'
import { englishStrings, type TranslatableStrings } from './strings'

/** The theme of the kit's components: colours, language and time zone. */
export interface ThemeValue {
  mode: ThemeMode
  isDarkMode: boolean
  isLightMode: boolean
  /** Asks the provider's parent for another mode. */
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

/** Hook that returns the theme of the nearest provider. */
export const currentTheme = () => use(ThemeContext)
