import { createContext, use } from 'react'
import { ThemeMode } from '../tokens'

/** The theme of the window, which the member can choose. */
export const WindowThemeContext = createContext(ThemeMode.Dark)

/**
 * The mode of a widget in a screen: that of its own `theme` prop, or the window's. Content on the widget's background needs a
 * `SurfaceTheme`.
 */
export const widgetTheme = (theme?: ThemeMode) => {
  const windowTheme = use(WindowThemeContext)
  return theme ?? windowTheme
}
