import type { CSSObject, Theme } from '@emotion/react'
import styled from '@emotion/styled'
import { Label, type LabelProps, oneLine } from '../text'
import { colorPalette, defaultTextColor, fontFamily, type PaletteColor, paletteColorForMode, pickForMode, type ThemeMode } from '../tokens'

type FormLabelProps = Omit<LabelProps, 'level' | 'tag'>

/** The label of a field, connected to it by `htmlFor`. */
export const FormLabel = (props: FormLabelProps) => <LineLabel {...props} level="small" tag="label" />
const LineLabel = styled(Label)(oneLine)

/** Style of disabled form fields. Disabled buttons are a little less pale. */
export const disabledFieldStyle: CSSObject = { cursor: 'not-allowed', opacity: 0.4 }

export const fieldPlaceholderColor = (mode?: ThemeMode): PaletteColor => pickForMode({ light: 'grey7', dark: 'grey9' } as const, mode)

/** Text colour of fields. Also overrides the colours that browsers give to autofilled fields. */
export const fieldTextColorStyle = ({ theme }: { theme: Theme }): CSSObject => {
  const color = colorPalette[defaultTextColor(theme.mode)]
  const tint = pickForMode({ light: `${colorPalette.grey10}26`, dark: `${colorPalette.grey6}66` }, theme.mode)
  return {
    color,
    '&:autofill, &:autofill:hover, &:autofill:focus, &:autofill:active': {
      WebkitTextFillColor: `${color} !important`,
      caretColor: `${color} !important`,
      background: 'transparent none !important',
      boxShadow: `inset 0 0 0 100vh ${tint} !important`,
      // The background that browsers give to autofilled fields can't be overridden, but this transition delays it by hours.
      transition: 'background-color 9999s !important',
    },
  }
}

export const fieldTextStyle = ({ theme }: { theme: Theme }): CSSObject => {
  const placeholder = { color: colorPalette[fieldPlaceholderColor(theme.mode)], opacity: 1 }
  return {
    ...fieldTextColorStyle({ theme }),
    boxSizing: 'border-box',
    width: '100%',
    border: 'none',
    outline: 'none',
    background: 'transparent',
    fontFamily,
    fontSize: '1.6rem',
    lineHeight: '1.9rem',
    textOverflow: 'ellipsis',
    '&::placeholder': placeholder,
  }
}

interface FieldState {
  hasError?: boolean
  hasFocus?: boolean
}

export const fieldBorderColor = ({ hasError, hasFocus, theme }: FieldState & { theme: Theme }) => {
  if (hasError) return paletteColorForMode('error', 'errorDark', theme.mode)
  return hasFocus ? paletteColorForMode('grey7', 'grey9', theme.mode) : paletteColorForMode('grey10', 'grey6', theme.mode)
}
