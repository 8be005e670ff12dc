import type { CSSObject, Theme } from '@emotion/react'
import { kitElement } from './kit-element'
import { paletteColorForMode, type ThemeMode } from './tokens'

/** The ring around a focused control. It has two tones, so that it shows on any background. */
export const focusRingStyle = ({ theme }: { theme: Theme }): CSSObject => ({
  outline: `2px solid ${paletteColorForMode('grey1', 'grey15', theme.mode)}`,
  outlineOffset: 2,
  boxShadow: `0 0 0 2px ${paletteColorForMode('grey15', 'grey1', theme.mode)}`,
})

/** A focus ring inside the element's edges, for elements whose surroundings would cut off a ring around them. */
export const insideRing = (mode?: ThemeMode): CSSObject => ({
  outline: `2px solid ${paletteColorForMode('grey1', 'grey15', mode)}`,
  outlineOffset: -2,
  boxShadow: `inset 0 0 0 4px ${paletteColorForMode('grey15', 'grey1', mode)}`,
})

/** Part of a CSS list of transitions that makes the focus ring appear and disappear at once. It belongs at the end of the list. */
export const focusRingTransitions = 'outline 0ms,outline-offset 0ms,box-shadow 0ms'

/** Shows the focus ring on a control that was reached by keyboard. */
export const focusVisibleRing = ({ theme }: { theme: Theme }): CSSObject => ({
  '&:focus-visible': focusRingStyle({ theme }),
  '&:focus:not(:focus-visible)': { outline: 'none' },
})

/** Hides the focus ring of a text field after a click, until the keyboard moves the focus. */
export const pointerFocusSuppression: CSSObject = {
  'html[data-focus-modality="pointer"] &:focus-within': { outline: 'none', boxShadow: 'none' },
}

/** Style that hides a text from everyone except screen readers. */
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

/** True for a text that isn't blank, and so can be a control's accessible name. */
export const isNonEmptyText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

export const SrOnly = kitElement('span')(visuallyHidden)
