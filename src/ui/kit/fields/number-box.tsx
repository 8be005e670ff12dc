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

/** What isn't listed here goes to the text field. */
export interface NumberBoxProps extends Omit<ComponentPropsWithRef<'input'>, 'title' | 'type' | 'value' | 'min' | 'max' | 'onChange'> {
  /** Names the field and its buttons for screen readers. */
  title: string
  value: number
  /** In place of the number, while somebody types. */
  text?: string
  min: number
  max: number
  /** After the number, such as "%". */
  unit?: string
  /** One less or one more. `count` counts the steps of one press from 1: whoever holds the button may go faster after a while. */
  onStep: (direction: Direction, count: number) => void
  onType: (text: string) => void
  hasError?: boolean
  isDisabled?: boolean
  /** Ids of the buttons. */
  minusId?: string
  plusId?: string
}

/** A whole number between two buttons, which go on for as long as they're held. */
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
    // Keys click without a count.
    onClick: ({ detail }: { detail: number }) => detail === 0 && onStep(direction, 1),
    // A long touch asks for a menu.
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

/** Milliseconds from one step to the next. */
const stepTime = 150

/** The function begins a press. It ends wherever the finger or the mouse button goes up, and at the last number. */
function useHeldButton(onStep: NumberBoxProps['onStep'], isAtEnd: (direction: Direction) => boolean) {
  const [held, hold] = useState<Direction>()
  // Or the button would go on by itself once there's room again.
  if (held && isAtEnd(held)) hold(undefined)
  const count = useRef(0)
  // The timer may be quicker than React, which has ended the press already.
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

/** A click beside the number reaches it, too. */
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
    // Two quick taps would enlarge the page.
    touchAction: 'manipulation',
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
