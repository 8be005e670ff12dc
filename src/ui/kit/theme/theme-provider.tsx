import { css, Global, ThemeProvider as StylingThemeProvider } from '@emotion/react'
import { Settings, type Zone } from 'luxon'
import { type ComponentType, type ReactNode, use, useEffect, useMemo } from 'react'
import { Locale } from '../../../enums/member'
import { ThemeMode } from '../tokens'
import { startFocusModalityTracking } from './focus-modality'
import { createSharedContext } from './shared-context'
import { englishStrings, type TranslatedStrings, withEnglish } from './strings'
import { currentTheme, ThemeContext, type ThemeValue, themeValue } from './theme'

declare module '@emotion/react' {
  /** The theme that styles receive. */
  interface Theme {
    /** Whether the theme is light or dark. Undefined outside of a `ThemeProvider`, which counts as light. */
    mode?: ThemeMode
  }
}

const HasOuterThemeProviderContext = createSharedContext('HasOuterThemeProviderContext.v1', false)

export interface ThemeProviderProps {
  mode?: ThemeMode
  setMode?: (mode: ThemeMode) => void
  locale?: Locale
  zone?: Zone
  /**
   * Returns the translated texts of the components in `ui/kit`. It's called again whenever the function or the locale changes. Texts that
   * it leaves out stay English.
   */
  getTranslatableStrings?: () => TranslatedStrings
  /** Makes scroll bars and the browser's own controls light or dark like the theme. Only the outermost provider does so. */
  declaresColorScheme?: boolean
  declaresFocusModality?: boolean
  children?: ReactNode
}

const nothing = () => {}
const inEnglish = () => englishStrings

/** Provides colours, language and time zone to the components in it. */
export function ThemeProvider({
  mode = ThemeMode.Light,
  setMode = nothing,
  locale = Locale.English,
  zone = Settings.defaultZone,
  getTranslatableStrings = inEnglish,
  declaresColorScheme = true,
  declaresFocusModality = true,
  children,
}: ThemeProviderProps) {
  const isNested = use(HasOuterThemeProviderContext)
  useEffect(() => (declaresFocusModality ? startFocusModalityTracking() : undefined), [declaresFocusModality])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the function returns other texts for another locale.
  const translatableStrings = useMemo(() => withEnglish(getTranslatableStrings()), [getTranslatableStrings, locale])
  const value = useMemo(
    () => themeValue({ mode, setMode, locale, zone, translatableStrings }),
    [mode, setMode, locale, zone, translatableStrings],
  )
  return (
    <ThemeValueProvider value={value}>
      <HasOuterThemeProviderContext value={true}>
        <Global styles={reducedMotion} />
        {declaresColorScheme && !isNested && <Global styles={{ ':root': { colorScheme: mode } }} />}
        {children}
      </HasOuterThemeProviderContext>
    </ThemeValueProvider>
  )
}

/** Makes its content light or dark, whatever surrounds it, such as a light card on a dark screen. The rest of the theme stays. */
export function SurfaceTheme({ mode, children }: { mode: ThemeMode; children: ReactNode }) {
  const theme = currentTheme()
  const value = useMemo(() => themeValue({ ...theme, mode }), [theme, mode])
  return <ThemeValueProvider value={value}>{children}</ThemeValueProvider>
}

/** Shows the dates in its content in another time zone than those around it. The rest of the theme stays. */
export function ZoneTheme({ zone, children }: { zone: Zone; children: ReactNode }) {
  const theme = currentTheme()
  const value = useMemo(() => themeValue({ ...theme, zone }), [theme, zone])
  return <ThemeValueProvider value={value}>{children}</ThemeValueProvider>
}

/**
 * Adds the props `mode` (light or dark) and `locale` to a component. If one is given, the component gets a theme of its own, with the
 * system's time zone.
 */
export function withOptionalThemeProvider<Props extends object>(Component: ComponentType<Props>) {
  function Wrapper({ mode, locale, ...props }: Props & Pick<ThemeProviderProps, 'mode' | 'locale'>) {
    const component = <Component {...(props as unknown as Props)} />
    return mode || locale ? (
      <ThemeProvider mode={mode} locale={locale} declaresColorScheme={false}>
        {component}
      </ThemeProvider>
    ) : (
      component
    )
  }
  Wrapper.displayName = `withOptionalThemeProvider(${Component.displayName ?? (Component.name || 'Component')})`
  return Wrapper
}

function ThemeValueProvider({ value, children }: { value: ThemeValue; children: ReactNode }) {
  const stylingTheme = useMemo(() => ({ mode: value.mode }), [value.mode])
  return (
    <ThemeContext value={value}>
      <StylingThemeProvider theme={stylingTheme}>{children}</StylingThemeProvider>
    </ThemeContext>
  )
}

// Shortens all animations if the member prefers reduced motion. Not to 0 ms, as code that waits for the end of an animation would wait
// forever.
const reducedMotion = css`
  @media (prefers-reduced-motion: reduce) {
    *, *::before, *::after {
      animation-duration: 0.01ms !important;
      animation-iteration-count: 1 !important;
      transition-duration: 0.01ms !important;
      scroll-behavior: auto !important;
    }
  }
`
