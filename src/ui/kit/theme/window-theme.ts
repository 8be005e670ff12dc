import { createContext, use } from 'react'
import { ThemeMode } from '../tokens'

/** The theme that the member chose for the window. */
export const WindowThemeContext = createContext(ThemeMode.Dark)

/** The mode of a screen's widget: its own `theme` or the window's. What lies on its background stands in a `SurfaceTheme`. */
export const widgetTheme = (theme?: ThemeMode) => {
  const windowTheme = use(WindowThemeContext)
  return theme ?? windowTheme
}
