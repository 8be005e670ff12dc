import type { CSSObject } from '@emotion/react'
import styled from '@emotion/styled'
import { type ReactNode, useId } from 'react'
import { focusRingStyle, focusRingTransitions, pointerFocusSuppression } from '../focus'
import { ChevronDownIcon, SearchIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { disabledFieldStyle, FormLabel, fieldBorderColor, fieldTextStyle } from './field-styles'

export interface FieldFrameProps {
  label?: string
  icon?: 'search' | 'arrow-down'
  hasError?: boolean
  isDisabled?: boolean
  className?: string
}

/** The border around a text field or a list, with the label inside its top edge. `id` is that of the text field or list. */
export const FieldFrame = ({ id, label, icon, children, ...props }: FieldFrameProps & { id?: string; children: ReactNode }) => (
  <InputAndSelectWrapper label={label} icon={icon} {...props}>
    {label && <InputAndSelectLabel htmlFor={id}>{label}</InputAndSelectLabel>}
    <InputAndSelectRow>
      {children}
      {icon && (
        <FieldIcon>{icon === 'search' ? <SearchIcon color="grey9" size={12} /> : <ChevronDownIcon color="grey9" size={12} />}</FieldIcon>
      )}
    </InputAndSelectRow>
  </InputAndSelectWrapper>
)

/** The id of a form field. If none was given, a field with a label gets a generated one, as the label must refer to it. */
export function useFieldId(id: string | undefined, label: string | undefined) {
  const ownId = useId()
  return id ?? (label ? ownId : undefined)
}

const InputAndSelectWrapper = kitElement('div', 'label', 'icon')<FieldFrameProps>(
  {
    position: 'relative',
    boxSizing: 'border-box',
    width: '100%',
    borderRadius: 2,
    cursor: 'text',
    transition: `all 200ms ease-out,font-size 0ms,letter-spacing 0ms,${focusRingTransitions}`,
  },
  ({ hasError, theme }) => ({
    border: `1px solid ${fieldBorderColor({ hasError, theme })}`,
    '&:focus-within': { borderColor: fieldBorderColor({ hasError, hasFocus: true, theme }) },
    '&:has(:focus-visible)': focusRingStyle({ theme }),
    ...(hasError && { '& > label': { color: fieldBorderColor({ hasError, theme }) } }),
  }),
  pointerFocusSuppression,
  ({ isDisabled }) => isDisabled && disabledFieldStyle,
  ({ label, icon }): CSSObject => ({
    ...(label ? { minHeight: 68 } : { display: 'flex', alignItems: 'center', minHeight: 34 }),
    '& > span > :is(input, select)': {
      // Keeps the field's text from running under its icon.
      paddingInline: icon ? '16px 32px' : 16,
      paddingBlock: label ? '35px 12px' : 0,
    },
  }),
)

const InputAndSelectLabel = styled(FormLabel)({
  position: 'relative',
  zIndex: 1,
  boxSizing: 'border-box',
  width: '100%',
  padding: '16px 16px 0',
  lineHeight: 1,
  userSelect: 'none',
  cursor: 'inherit',
  // Clicks pass through the field's label to the list below it, as a list opens only when it's clicked itself.
  '&:has(+ span > :is(select, div))': { pointerEvents: 'none' },
})

/** Holds the text field or list, and covers the whole frame around it, so that a click anywhere in the frame reaches the field. */
const InputAndSelectRow = kitElement('span')({ position: 'absolute', inset: 0, display: 'flex', alignItems: 'center' })

/** The icon beside a field's text. If the field has a label, icon and text stand lower. */
const FieldIcon = kitElement('span')({
  position: 'absolute',
  insetInlineEnd: 16,
  pointerEvents: 'none',
  'label + span > &': { bottom: 16 },
})

export const InputElement = kitElement('input')(fieldTextStyle, {
  height: '100%',
  appearance: 'none',
  cursor: 'inherit',
  '&[type="number"]': { appearance: 'textfield' },
  '&::-webkit-inner-spin-button': { appearance: 'none', margin: 0 },
})
