import { observer } from 'mobx-react-lite'
import { translate } from '../../../../members/locale/catalog'
import { UnstyledButton } from '../../buttons'
import { focusRingStyle } from '../../focus'
import { MinusIcon, PlusIcon } from '../../icons/icons'
import { kitElement } from '../../kit-element'
import { Heading } from '../../text'
import { colorPalette, paletteColorForMode } from '../../tokens'
import { TextInput } from '../text-input'
import { messages } from './messages'

export enum StepperAction {
  Decrement = 0,
  Increment = 1,
  Set = 2,
}

/** `text` comes with `Set`: whatever the member typed. */
export type SetStepperValue = (action: StepperAction, text?: string) => void

export interface StepperProps {
  title: string
  value: number
  setValue: SetStepperValue
  hasError?: boolean
  className?: string
  testID?: string
}

/** A whole number from 0 to 100, with buttons for one more and one less. */
export const Stepper = observer(function Stepper({ title, value, setValue, hasError, className, testID }: StepperProps) {
  const id = title.toLowerCase().replaceAll(' ', '-')
  return (
    <Row className={className} data-testid={testID}>
      <Heading level={8} tag="label" htmlFor={id}>
        {title}
      </Heading>
      <Control>
        <StepButton
          type="button"
          data-testid="minusButton"
          aria-label={translate(messages.decrease, { title })}
          disabled={value === 0}
          onClick={() => setValue(StepperAction.Decrement)}
        >
          <MinusIcon size={12} />
        </StepButton>
        <TextInput
          id={id}
          type="number"
          min={0}
          max={100}
          hasError={hasError}
          value={value}
          onChange={(event) => setValue(StepperAction.Set, event.target.value)}
        />
        <StepButton
          type="button"
          data-testid="plusButton"
          aria-label={translate(messages.increase, { title })}
          disabled={value === 100}
          onClick={() => setValue(StepperAction.Increment)}
        >
          <PlusIcon size={12} />
        </StepButton>
      </Control>
    </Row>
  )
})

const Row = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 16 })

const Control = kitElement('div')({
  display: 'flex',
  '& > div': { width: 42, borderRadius: 0 },
  '& > div > span > input': { paddingInline: 4, textAlign: 'center' },
})

const StepButton = kitElement(UnstyledButton)(({ theme }) => {
  const border = paletteColorForMode('grey10', 'grey6', theme.mode)
  return {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    width: 34,
    height: 34,
    border: `1px solid ${border}`,
    background: paletteColorForMode('grey13', 'grey5', theme.mode),
    '&:first-of-type': { borderInlineEnd: 'none', borderStartStartRadius: 2, borderEndStartRadius: 2 },
    '&:last-of-type': { borderInlineStart: 'none', borderStartEndRadius: 2, borderEndEndRadius: 2 },
    '&:is(:hover, :focus)': { background: border },
    '&:disabled': {
      background: paletteColorForMode('grey14', 'grey4', theme.mode),
      cursor: 'not-allowed',
      '& svg': { fill: colorPalette.grey7 },
    },
    // Above its neighbour.
    '&:focus-visible': { ...focusRingStyle({ theme }), zIndex: 1 },
  }
})
