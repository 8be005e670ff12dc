import { ThemeMode } from '../tokens'
import { ThemeProvider, type ThemeProviderProps } from './theme-provider'

/** The application's screens are always dark. */
export const AppThemeProvider = (props: Omit<ThemeProviderProps, 'mode'>) => <ThemeProvider {...props} mode={ThemeMode.Dark} />
