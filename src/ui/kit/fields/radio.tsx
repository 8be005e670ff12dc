import styled from '@emotion/styled'
import { type ComponentPropsWithRef, createContext, type ReactNode, use, useId } from 'react'
import { focusRingStyle } from '../focus'
import { kitElement } from '../kit-element'
import { Paragraph } from '../text'
import { colorPalette, paletteColorForMode } from '../tokens'
import { disabledFieldStyle } from './field-styles'

export interface RadioProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'checked' | 'disabled'> {
  isChecked?: boolean
  isDisabled?: boolean
  label?: string
  /** Where the radio button's circle stands beside a label of several lines. */
  verticalAlignment?: 'center' | 'top'
  /** CSS class of the element around the radio button. Props that aren't declared here go to the `input` element. */
  className?: string
  /** Content shown in place of `label`. */
  children?: ReactNode
}

export function Radio({
  id,
  isChecked = false,
  isDisabled = false,
  label,
  verticalAlignment = 'center',
  'aria-label': name = label,
  className,
  children,
  ...props
}: RadioProps) {
  const groupName = use(RadioGroupContext)
  const ownId = useId()
  const inputId = id ?? ownId
  return (
    <RadioItem className={className} isDisabled={isDisabled}>
      <RadioInput id={inputId} name={groupName} checked={isChecked} disabled={isDisabled} aria-label={name} {...props} type="radio" />
      {/* The label is hidden from screen readers if it only repeats the accessible name of the radio button. */}
      <RadioLabel htmlFor={inputId} isTop={verticalAlignment === 'top'} aria-hidden={name && !children ? true : undefined}>
        {children ?? <RadioInputText tag="span">{label}</RadioInputText>}
      </RadioLabel>
    </RadioItem>
  )
}

const RadioGroupContext = createContext<string | undefined>(undefined)

/** Groups radio buttons: Tab reaches the chosen one, and the arrow keys choose another. The group needs an accessible name. */
export const RadioGroup = ({ children, ...props }: ComponentPropsWithRef<'div'>) => (
  <RadioColumn role="radiogroup" {...props}>
    <RadioGroupContext value={useId()}>{children}</RadioGroupContext>
  </RadioColumn>
)

const RadioColumn = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 8 })

const RadioItem = kitElement('div')<{ isDisabled: boolean }>(
  { position: 'relative', display: 'flex', alignItems: 'center', cursor: 'pointer' },
  ({ isDisabled }) => isDisabled && disabledFieldStyle,
)

/** The browser's own radio button, made invisible. It covers its circle and label, and half of the gap to its neighbours. */
const RadioInput = kitElement('input')({
  position: 'absolute',
  top: -4,
  left: 0,
  zIndex: 1,
  width: '100%',
  height: 'calc(100% + 8px)',
  margin: 0,
  opacity: 0,
  cursor: 'inherit',
})

/** The label of a radio button. It also draws the circle and its dot. */
const RadioLabel = kitElement('label')<{ isTop: boolean }>(({ isTop, theme }) => {
  const round = (size: number, left: number, top: number) =>
    ({
      content: '""',
      position: 'absolute',
      top: isTop ? top : `calc(50% - ${size / 2}px)`,
      insetInlineStart: left,
      boxSizing: 'border-box',
      width: size,
      height: size,
      borderRadius: '50%',
    }) as const
  return {
    position: 'relative',
    paddingInlineStart: 24,
    '&::before': { ...round(16, 0, 4), border: `1px solid ${colorPalette.grey9}` },
    '&::after': round(8, 4, 8),
    'input:enabled:hover + &::after': { background: paletteColorForMode('grey4', 'grey12', theme.mode) },
    'input:checked + &::before': { borderColor: colorPalette.red },
    'input:checked + &&::after': { background: colorPalette.red },
    'input:focus-visible + &::before': focusRingStyle({ theme }),
  }
})

const RadioInputText = styled(Paragraph)({ fontSize: '1.5rem', lineHeight: '2.4rem' })
