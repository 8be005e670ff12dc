import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { UnstyledButton } from '../buttons'
import { focusRingStyle } from '../focus'
import { MinusIcon, PlusIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { colorPalette, paletteColorForMode } from '../tokens'
import { FieldFrame, InputElement } from './field-frame'
import { messages } from './messages'

type Direction = 1 | -1

/** Props of a field for a whole number. Those that aren't declared here go to the text field inside it. */
export interface NumberBoxProps extends Omit<ComponentPropsWithRef<'input'>, 'title' | 'type' | 'value' | 'min' | 'max' | 'onChange'> {
  /** Accessible name of the number field. The names of its two buttons contain it, too. */
  title: string
  value: number
  /** Text that the field shows in place of the number while the member is typing. */
  text?: string
  min: number
  max: number
  /** Unit that is shown after the number, such as "%". */
  unit?: string
  /** Called for each step up or down. `count` is 1 when a button is pressed and rises while it's held, so that steps can grow. */
  onStep: (direction: Direction, count: number) => void
  onType: (text: string) => void
  hasError?: boolean
  isDisabled?: boolean
  /** Id of the minus button. */
  minusId?: string
  plusId?: string
}

/** A field for a whole number between two buttons, which repeat their step while they're held. */
export const NumberBox = observer(function NumberBox(props: NumberBoxProps) {
  const {
    title,
    value,
    text,
    min,
    max,
    unit,
    onStep,
    onType,
    hasError = false,
    isDisabled = false,
    minusId,
    plusId,
    className,
    style,
    ...rest
  } = props
  const isAtEnd = (direction: Direction) => isDisabled || (direction === 1 ? value >= max : value <= min)
  const hold = useHeldButton(onStep, isAtEnd)
  const button = (direction: Direction) => ({
    type: 'button' as const,
    disabled: isAtEnd(direction),
    onPointerDown: (event: PointerEvent) => event.button === 0 && hold(direction),
    // Clicks by keyboard have a `detail` of 0. Presses by mouse or finger are handled by `onPointerDown`.
    onClick: ({ detail }: { detail: number }) => detail === 0 && onStep(direction, 1),
    // Suppresses the browser's menu that a long touch of the button would open.
    onContextMenu: (event: { preventDefault: () => void }) => event.preventDefault(),
  })
  return (
    <Control className={className} style={style} hasUnit={unit !== undefined}>
      <StepButton id={minusId} data-testid="minusButton" aria-label={translate(messages.decrease, { title })} {...button(-1)}>
        <MinusIcon size={12} />
      </StepButton>
      <FieldFrame hasError={hasError} isDisabled={isDisabled}>
        <Text>
          <InputElement
            type="number"
            aria-label={title}
            min={min}
            max={max}
            value={text ?? value}
            disabled={isDisabled}
            aria-invalid={hasError || undefined}
            onChange={(event) => onType(event.target.value)}
            {...rest}
          />
          {unit}
        </Text>
      </FieldFrame>
      <StepButton id={plusId} data-testid="plusButton" aria-label={translate(messages.increase, { title })} {...button(1)}>
        <PlusIcon size={12} />
      </StepButton>
    </Control>
  )
})

/** Milliseconds between two steps while a button of the number field is held down. */
const stepTime = 150

/**
 * Returns a function that changes the number step by step while a button is held. This ends when the pointer is released anywhere, or at
 * the last number.
 */
function useHeldButton(onStep: NumberBoxProps['onStep'], isAtEnd: (direction: Direction) => boolean) {
  const [held, hold] = useState<Direction>()
  // When the number reaches its limit, the held button counts as released. Otherwise the steps would go on as soon as the number is changed
  // in another way.
  if (held && isAtEnd(held)) hold(undefined)
  const count = useRef(0)
  // The timer that repeats the step may fire once more after the button was released.
  const step = useEffectEvent(() => held && onStep(held, ++count.current))
  useEffect(() => {
    if (!held) return
    count.current = 0
    step()
    const timer = setInterval(() => step(), stepTime)
    const release = () => hold(undefined)
    for (const end of releases) window.addEventListener(end, release)
    return () => {
      clearInterval(timer)
      for (const end of releases) window.removeEventListener(end, release)
    }
  }, [held])
  return hold
}

const releases = ['pointerup', 'pointercancel', 'blur']

const Control = kitElement('div')<{ hasUnit: boolean }>(({ hasUnit }) => ({
  display: 'flex',
  '& > div': { width: hasUnit ? 66 : 42, borderRadius: 0 },
}))

/** The area around the number. It's a `label` element, so that a click beside the number reaches the field, too. */
const Text = kitElement('label')(({ theme }) => ({
  flex: 1,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  minWidth: 0,
  height: '100%',
  color: paletteColorForMode('grey1', 'grey15', theme.mode),
  cursor: 'inherit',
  '& > input': { width: 'auto', minWidth: 8, maxWidth: '100%', padding: 0, fieldSizing: 'content', textAlign: 'center' },
}))

const StepButton = kitElement(UnstyledButton)(({ theme }) => {
  const border = paletteColorForMode('grey10', 'grey6', theme.mode)
  return {
    display: 'flex',
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    width: 34,
    height: 34,
    border: `1px solid ${border}`,
    background: paletteColorForMode('grey13', 'grey5', theme.mode),
    // Keeps two quick taps on the button from zooming the page.
    touchAction: 'manipulation',
    '&:first-of-type': { borderInlineEnd: 'none', borderStartStartRadius: 2, borderEndStartRadius: 2 },
    '&:last-of-type': { borderInlineStart: 'none', borderStartEndRadius: 2, borderEndEndRadius: 2 },
    '&:is(:hover, :focus)': { background: border },
    '&:disabled': {
      background: paletteColorForMode('grey14', 'grey4', theme.mode),
      cursor: 'not-allowed',
      '& svg': { fill: colorPalette.grey7 },
    },
    // Draws the button's focus ring above the field beside it.
    '&:focus-visible': { ...focusRingStyle({ theme }), zIndex: 1 },
  }
})
