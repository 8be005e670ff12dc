import type { CSSObject, Theme } from '@emotion/react'
import { kitElement } from './kit-element'
import { paletteColorForMode, type ThemeMode } from './tokens'

/** Two tones, so that it shows on any background. */
export const focusRingStyle = ({ theme }: { theme: Theme }): CSSObject => ({
  outline: `2px solid ${paletteColorForMode('grey1', 'grey15', theme.mode)}`,
  outlineOffset: 2,
  boxShadow: `0 0 0 2px ${paletteColorForMode('grey15', 'grey1', theme.mode)}`,
})

/** For elements whose surroundings cut off what lies outside of them. */
export const insideRing = (mode?: ThemeMode): CSSObject => ({
  outline: `2px solid ${paletteColorForMode('grey1', 'grey15', mode)}`,
  outlineOffset: -2,
  boxShadow: `inset 0 0 0 4px ${paletteColorForMode('grey15', 'grey1', mode)}`,
})

/** The ring comes and goes at once, however slowly the rest of the element changes. Stands last in a list of transitions. */
export const focusRingTransitions = 'outline 0ms,outline-offset 0ms,box-shadow 0ms'

/** The ring of a control that was reached by keyboard. */
export const focusVisibleRing = ({ theme }: { theme: Theme }): CSSObject => ({
  '&:focus-visible': focusRingStyle({ theme }),
  '&:focus:not(:focus-visible)': { outline: 'none' },
})

/** Browsers show the ring of a text field after a click too; this hides it until the keyboard moves the focus. */
export const pointerFocusSuppression: CSSObject = {
  'html[data-focus-modality="pointer"] &:focus-within': { outline: 'none', boxShadow: 'none' },
}

/** For text that only screen readers say. */
export const visuallyHidden: CSSObject = {
  position: 'absolute',
  width: 1,
  height: 1,
  margin: -1,
  padding: 0,
  overflow: 'hidden',
  whiteSpace: 'nowrap',
  border: 0,
  clip: 'rect(0 0 0 0)',
  clipPath: 'inset(50%)',
}

/** Whether that can name a control. */
export const isNonEmptyText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

export const SrOnly = kitElement('span')(visuallyHidden)
