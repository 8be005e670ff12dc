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
  /** Class of the label around the checkbox. `aria-label` goes there too; props that aren't listed here go to the input. */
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
    // Extends the touch area by 8 px, for wet fingers.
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
  // Aligns the first line of the label with the box.
  marginTop: -4,
  marginInlineStart: 8,
  color: colorPalette[defaultTextColor(theme.mode)],
  fontFamily,
  fontSize: '1.5rem',
  lineHeight: '2.4rem',
}))
