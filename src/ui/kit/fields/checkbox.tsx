import type { ComponentPropsWithRef, ReactNode } from 'react'
import { focusRingStyle, focusRingTransitions, visuallyHidden } from '../focus'
import { CheckmarkIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode } from '../tokens'
import { disabledFieldStyle } from './field-styles'

export interface CheckboxProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'checked' | 'disabled'> {
  isChecked?: boolean
  isDisabled?: boolean
  label?: ReactNode
  /**
   * CSS class of the label around the checkbox. The label also gets `aria-label`, and the `input` element all props that aren't declared
   * here.
   */
  className?: string
  /** Content after the label. */
  children?: ReactNode
}

export const Checkbox = ({
  id,
  isChecked = false,
  isDisabled = false,
  label,
  'aria-label': ariaLabel,
  className,
  children,
  ...props
}: CheckboxProps) => (
  <CheckboxLabel htmlFor={id} aria-label={ariaLabel} className={className} isDisabled={isDisabled}>
    <HiddenCheckboxInput id={id} checked={isChecked} disabled={isDisabled} {...props} type="checkbox" />
    <Box>
      <CheckmarkIcon color="white" size={12} />
    </Box>
    {label && <LabelText>{label}</LabelText>}
    {children}
  </CheckboxLabel>
)

export const HiddenCheckboxInput = kitElement('input')(visuallyHidden)

const CheckboxLabel = kitElement('label')<{ isDisabled: boolean }>(
  {
    position: 'relative',
    isolation: 'isolate',
    display: 'flex',
    alignItems: 'flex-start',
    cursor: 'pointer',
    userSelect: 'none',
    // Extends the area in which the checkbox reacts to touch by 8 px, as wet fingers miss easily.
    '&::before': { content: '""', position: 'absolute', zIndex: -1, inset: -8 },
  },
  ({ isDisabled }) => isDisabled && disabledFieldStyle,
)

const Box = kitElement('div')(({ theme }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  flexShrink: 0,
  boxSizing: 'border-box',
  width: 16,
  height: 16,
  border: `1px solid ${colorPalette.grey9}`,
  borderRadius: 2,
  transition: `all 200ms ease-out,${focusRingTransitions}`,
  '& svg': { opacity: 0, transition: 'opacity 200ms ease-out' },
  'label:hover > &': { borderColor: paletteColorForMode('grey4', 'grey12', theme.mode) },
  'label > :checked + &': { borderColor: colorPalette.red, background: colorPalette.red, '& svg': { opacity: 1 } },
  'input:focus-visible + &': focusRingStyle({ theme }),
}))

const LabelText = kitElement('span')(({ theme }) => ({
  // Puts the first line of the checkbox's label beside the box.
  marginTop: -4,
  marginInlineStart: 8,
  color: colorPalette[defaultTextColor(theme.mode)],
  fontFamily,
  fontSize: '1.5rem',
  lineHeight: '2.4rem',
  textAlign: 'start',
}))
