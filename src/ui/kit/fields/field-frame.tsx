import type { CSSObject, Theme } from '@emotion/react'
import styled from '@emotion/styled'
import { focusRingStyle, focusRingTransitions, pointerFocusSuppression } from '../focus'
import { ChevronDownIcon, SearchIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { disabledFieldStyle, FormLabel, fieldBorderColor, fieldTextStyle } from './field-styles'

interface FrameState {
  hasError?: boolean
  hasFocus?: boolean
  isDisabled?: boolean
}

const frame = (state: FrameState & { theme: Theme }): CSSObject => ({
  position: 'relative',
  boxSizing: 'border-box',
  width: '100%',
  border: `1px solid ${fieldBorderColor(state)}`,
  borderRadius: 2,
  cursor: 'text',
  transition: `all 200ms ease-out,font-size 0ms,letter-spacing 0ms,${focusRingTransitions}`,
  ...(state.hasError && { '& > label': { color: fieldBorderColor(state) } }),
  ...(state.isDisabled && disabledFieldStyle),
  '& input, & select': { appearance: 'none' },
  '& input[type="number"]': { appearance: 'textfield' },
  '& ::-webkit-inner-spin-button': { appearance: 'none', margin: 0 },
  '&:has(:focus-visible)': focusRingStyle(state),
  ...pointerFocusSuppression,
})

const labelled: CSSObject = { minHeight: 68 }
const unlabelled: CSSObject = { display: 'flex', alignItems: 'center', minHeight: 34 }

export type FieldIcon = 'search' | 'arrow-down'

interface InputFrameProps extends FrameState {
  label?: string
  icon?: FieldIcon
}

/** The border of a text field, with the label inside its top edge. */
export const InputAndSelectWrapper = kitElement(
  'div',
  'label',
  'icon',
)<InputFrameProps>(frame, ({ label, icon }) => ({
  ...(label ? labelled : unlabelled),
  '& input': {
    // Text never runs under the icon.
    paddingInline: icon ? '16px 32px' : 16,
    paddingBlock: label ? '35px 12px' : 0,
  },
  '& svg': { position: 'absolute', insetInlineEnd: 16, pointerEvents: 'none', ...(label && { bottom: 16 }) },
}))

const labelPlace: CSSObject = { boxSizing: 'border-box', width: '100%', padding: '16px 16px 0', lineHeight: 1 }

export const InputAndSelectLabel = styled(FormLabel)(labelPlace, { position: 'relative', zIndex: 1, userSelect: 'none', cursor: 'inherit' })

/** Lies over the whole frame, so that a click anywhere in it reaches the field. */
export const InputAndSelectRow = kitElement('span')({ position: 'absolute', inset: 0, display: 'flex', alignItems: 'center' })

export const InputElement = kitElement('input')(fieldTextStyle, { height: '100%', cursor: 'inherit' })

export const InputSearchIcon = () => <SearchIcon color="grey9" size={12} />
export const InputArrowDownIcon = () => <ChevronDownIcon color="grey9" size={12} />

/** The same border around a control of the caller's own. */
export const NativeFormWrapper = kitElement('div')<FrameState & { hasLabel?: boolean }>(frame, ({ hasLabel }) =>
  hasLabel ? labelled : unlabelled,
)

export const NativeFormLabel = styled(FormLabel)(labelPlace)
