import type { CSSObject } from '@emotion/react'

/** All colours that a screen may use. Components refer to them by their names, never by their values. */
export const colorPalette = {
  black: '#151515',
  grey1: '#1d1d1d',
  grey2: '#252525',
  grey3: '#2e2e2e',
  grey4: '#373737',
  grey5: '#3f3f3f',
  grey6: '#505050',
  grey7: '#6a6a6a',
  grey8: '#838383',
  grey9: '#9d9d9d',
  grey10: '#b6b6b6',
  grey11: '#d0d0d0',
  grey12: '#e0e0e0',
  grey13: '#e9e9e9',
  grey14: '#f1f1f1',
  grey15: '#fafafa',
  white: '#ffffff',
  red1: '#801810',
  red2: '#c7251a',
  red3: '#da291c',
  red4: '#e53f33',
  red5: '#ff5e5e',
  red: '#da291c',
  redHoverDark: '#c7251a',
  redHoverLight: '#e53f33',
  /** Colour of errors in light mode. */
  error: '#801810',
  /** Colour of errors in dark mode. */
  errorDark: '#ff5e5e',
  green1: '#377c1c',
  green2: '#439f1f',
  green3: '#5bb836',
  green4: '#7acd59',
  green5: '#bae1a2',
  green: '#439f1f',
  greenHover: '#5bb836',
  blue1: '#004062',
  blue2: '#1271b4',
  blue3: '#1482c8',
  blue4: '#1795dc',
  blue5: '#19a2eb',
  blue6: '#51bef1',
  blue: '#1482c8',
  blueHover: '#1795dc',
  yellow1: '#fbb000',
  yellow2: '#fac800',
  yellow3: '#fad342',
  yellow4: '#fdebaf',
  yellow: '#fac800',
  brown1: '#bd7019',
  brown2: '#e28a27',
  brown: '#bd7019',
  purple1: '#b25fe6',
  purple2: '#7a23a2',
  purple3: '#550a70',
  purple: '#7a23a2',
  /** Colour of provisional styling. */
  temp: 'fuchsia',
  annotationTagLight1: '#373737',
  annotationTagLight2: '#C7251A',
  annotationTagLight3: '#D26A37',
  annotationTagLight4: '#BB8D0F',
  annotationTagLight5: '#377C1C',
  annotationTagLight6: '#1a60c0',
  annotationTagLight7: '#007F8F',
  annotationTagLight8: '#7b2cb1',
  annotationTagDark1: '#DBDBDB',
  annotationTagDark2: '#FF6161',
  annotationTagDark3: '#FF8449',
  annotationTagDark4: '#F4D255',
  annotationTagDark5: '#9AC977',
  annotationTagDark6: '#45A1DF',
  annotationTagDark7: '#5BCFF6',
  annotationTagDark8: '#C092FF',
} as const

export type PaletteColor = keyof typeof colorPalette

export enum ThemeMode {
  Light = 'light',
  Dark = 'dark',
}

export const pickForMode = <Value>(values: Record<ThemeMode, Value>, mode?: ThemeMode) =>
  mode === ThemeMode.Dark ? values.dark : values.light

export const paletteColorForMode = (light: PaletteColor, dark: PaletteColor, mode?: ThemeMode): string =>
  colorPalette[pickForMode({ light, dark }, mode)]

export const defaultTextColor = (mode?: ThemeMode) => pickForMode({ light: 'grey1', dark: 'grey15' } as const, mode)

export const defaultSurfaceColor = (mode?: ThemeMode) => pickForMode({ light: 'white', dark: 'grey3' } as const, mode)

/** The fonts of all texts. `page-styles.tsx` registers the application's own font under the first name. */
export const fontFamily = "'proxima-nova',Helvetica Neue,Helvetica,Arial,sans-serif"

const headingEmphasis = { fontWeight: 'bold', letterSpacing: '0.025rem' } as const
const labelCasing = { textTransform: 'uppercase', display: 'block' } as const

/** Text sizes in rem. The page's own font size is 62.5 %, so 1 rem is 10 px until the member enlarges the text. */
export const typographyScale = {
  heading: {
    1: { ...headingEmphasis, fontSize: '6rem', lineHeight: '6.8rem', fontWeight: 800, letterSpacing: '0.05rem' },
    2: { ...headingEmphasis, fontSize: '4rem', lineHeight: '4.4rem' },
    3: { ...headingEmphasis, fontSize: '3rem', lineHeight: '3.6rem' },
    4: { ...headingEmphasis, fontSize: '2.4rem', lineHeight: '2.8rem' },
    5: { ...headingEmphasis, fontSize: '2rem', lineHeight: '2.4rem' },
    6: { ...headingEmphasis, fontSize: '1.8rem', lineHeight: '2.4rem' },
    7: { ...headingEmphasis, fontSize: '1.6rem', lineHeight: '2.2rem' },
    8: { ...headingEmphasis, fontSize: '1.4rem', lineHeight: '2.2rem' },
  },
  paragraph: {
    micro: { fontSize: '1.2rem', lineHeight: '2.2rem' },
    small: { fontSize: '1.4rem', lineHeight: '2.2rem' },
    medium: { fontSize: '1.6rem', lineHeight: '2.4rem' },
    large: { fontSize: '1.8rem', lineHeight: '2.8rem' },
    'extra-large': { fontSize: '2rem', lineHeight: '3rem' },
  },
  label: {
    small: { ...labelCasing, fontSize: '1.1rem', lineHeight: '1.1rem', fontWeight: 'bold', letterSpacing: '0.05rem' },
    default: { ...labelCasing, fontSize: '1.2rem', lineHeight: '1.6rem', fontWeight: 'bold', letterSpacing: '0.1rem' },
  },
} as const satisfies Record<string, Record<string, CSSObject>>

export type HeadingLevel = keyof typeof typographyScale.heading
export type ParagraphLevel = keyof typeof typographyScale.paragraph
export type LabelLevel = keyof typeof typographyScale.label
export type TextWeight = 'normal' | 'semibold' | 'bold'

/** Returns the style of a text from its `level`, a step on the given scale of sizes, and its `color`. */
export const typeScaleStyle =
  <Level extends string | number>(scale: Record<Level, CSSObject>) =>
  ({ level, color }: { level?: Level | `${Level}`; color?: PaletteColor }): CSSObject => ({
    ...(level !== undefined && scale[level as Level]),
    ...(color && { color: colorPalette[color] }),
  })

export const fontWeightStyle = ({ weight }: { weight?: TextWeight }): CSSObject => ({
  fontWeight: weight === 'bold' ? 'bold' : weight === 'semibold' ? 600 : 'normal',
})

/** Style that colours provisional texts, whatever other colour they have, so that they stand out. */
export const tempMarkerStyle = ({ temp }: { temp?: boolean }): CSSObject => (temp ? { color: `${colorPalette.temp} !important` } : {})

/** Style that draws a short line before an element's content. The caller must give `::before` a background. */
export const tickStyle = ({ hasTick, level }: { hasTick?: boolean; level?: LabelLevel }): CSSObject => {
  if (!hasTick) return {}
  const [width, gap] = level === 'small' ? [16, 8] : [24, 12]
  return {
    display: 'flex',
    alignItems: 'center',
    '&::before': { content: '""', flexShrink: 0, height: 1, width, marginInlineEnd: gap },
  }
}

/** Widths of the window in CSS pixels at which layouts change. Phones end where tablets begin. */
export const breakpoints = {
  mobileTiny: 370,
  mobileLandscape: 480,
  mobile: 768,
  tablet: 768,
  tabletLarge: 958,
  desktop: 992,
  desktopLargeLegacy: 1182,
  desktopLarge: 1200,
  desktopExtraLarge: 1400,
} as const

const inQuery = (query: string) => (styles: CSSObject) => ({ [`@media ${query}`]: styles })
const from = (width: number) => inQuery(`screen and (min-width: ${width}px)`)
/**
 * Media query for windows narrower than a breakpoint. Scaled screens have fractions of pixels; 0.02 px is the smallest step that browsers
 * tell apart.
 */
const below = (width: number) => inQuery(`screen and (max-width: ${width - 0.02}px)`)

/**
 * Media queries for the width of the window. Styles outside of them apply to the smallest window. Queries with "Max" in their name apply
 * below the breakpoint.
 */
export const ResponsiveStyles = {
  mobileLandscape: from(breakpoints.mobileLandscape),
  tablet: from(breakpoints.tablet),
  tabletLarge: from(breakpoints.tabletLarge),
  desktop: from(breakpoints.desktop),
  desktopLargeLegacy: from(breakpoints.desktopLargeLegacy),
  desktopLarge: from(breakpoints.desktopLarge),
  desktopExtraLarge: from(breakpoints.desktopExtraLarge),
  mobileLandscapeMax: below(breakpoints.mobileLandscape),
  tabletMax: below(breakpoints.tablet),
  tabletLargeMax: below(breakpoints.tabletLarge),
  desktopMax: below(breakpoints.desktop),
  desktopLargeLegacyMax: below(breakpoints.desktopLargeLegacy),
  desktopLargeMax: below(breakpoints.desktopLarge),
  desktopExtraLargeMax: below(breakpoints.desktopExtraLarge),
  retina: inQuery('screen and (-webkit-min-device-pixel-ratio: 2), (min-resolution: 192dpi)'),
}
