import { createContext, use } from 'react'
import { ThemeMode } from '../tokens'

/** Whether the window is light or dark. It's always dark so far, as no screen offers to change it. */
export const WindowThemeContext = createContext(ThemeMode.Dark)

/**
 * Whether a widget in a screen is light or dark: as its own `theme` prop says, or else like the window. Content on the widget's background
 * needs a `SurfaceTheme`.
 */
export const widgetTheme = (theme?: ThemeMode) => {
  const windowTheme = use(WindowThemeContext)
  return theme ?? windowTheme
}
