import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { Locale } from '../../../enums/member'
import { displayLanguage } from '../../../members/locale/catalog'
import { kitElement } from '../kit-element'
import { PageStyles } from '../theme/page-styles'
import { translatedStrings } from '../theme/strings'
import { ThemeProvider } from '../theme/theme-provider'
import { WindowThemeContext } from '../theme/window-theme'
import { colorPalette, defaultSurfaceColor, ThemeMode } from '../tokens'

export interface StageProps {
  mode?: ThemeMode
  locale?: Locale
  children?: ReactNode
}

/** Gives an example of the component gallery what it needs around it: a window's theme, language and background. */
export const Stage = observer(({ mode = ThemeMode.Dark, locale = displayLanguage(), children }: StageProps) => (
  <WindowThemeContext value={mode}>
    <ThemeProvider mode={mode} locale={locale} getTranslatableStrings={translatedStrings}>
      <PageStyles />
      <Surface>{children}</Surface>
    </ThemeProvider>
  </WindowThemeContext>
))

const Surface = kitElement('main')(({ theme }) => ({
  boxSizing: 'border-box',
  minHeight: '100vh',
  padding: 24,
  background: colorPalette[defaultSurfaceColor(theme.mode)],
}))
