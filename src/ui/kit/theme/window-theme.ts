import { createContext, use } from 'react'
import { ThemeMode } from '../tokens'

/** Theme of the window. It's always dark so far, as no screen offers to change it. */
export const WindowThemeContext = createContext(ThemeMode.Dark)

/**
 * The mode of a widget in a screen: that of its own `theme` prop, or the window's. Content on the widget's background needs a
 * `SurfaceTheme`.
 */
export const widgetTheme = (theme?: ThemeMode) => {
  const windowTheme = use(WindowThemeContext)
  return theme ?? windowTheme
}
