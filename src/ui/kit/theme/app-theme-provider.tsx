import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { displayLanguage } from '../../../members/locale/catalog'
import { ThemeMode } from '../tokens'
import { translatedStrings } from './strings'
import { ThemeProvider, type ThemeProviderProps } from './theme-provider'

/** The theme of the application's screens, which are always dark and in the language of their window. */
export const AppThemeProvider = observer((props: Omit<ThemeProviderProps, 'mode'>) => {
  const language = displayLanguage()
  // Sets the language of the page. It selects the voice of screen readers, and the shape of letters that several languages share.
  useEffect(() => void (document.documentElement.lang = language), [language])
  return <ThemeProvider locale={language} getTranslatableStrings={translatedStrings} {...props} mode={ThemeMode.Dark} />
})
