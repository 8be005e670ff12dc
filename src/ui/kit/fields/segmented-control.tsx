import {
  type ComponentPropsWithRef,
  type CSSProperties,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  use,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { focusRingStyle } from '../focus'
import { kitElement } from '../kit-element'
import { entryByKey } from '../list-keys'
import { oneLine } from '../text'
import { colorPalette, fontFamily, type PaletteColor, paletteColorForMode, ResponsiveStyles } from '../tokens'
import { disabledFieldStyle } from './field-styles'

interface BarLook {
  variant?: 'small'
  backgroundColor?: PaletteColor
  /** Width of the row of options. "fullWidthMobile" fills the available width on phones only. */
  stretch?: 'fullWidth' | 'fitContent' | 'fullWidthMobile'
}

export interface SegmentedControlProps extends BarLook, Omit<ComponentPropsWithRef<'fieldset'>, 'role'> {
  hasError?: boolean
  selectedBackgroundColor?: PaletteColor
}

/** A row of options, of which one can be chosen. Each is a `SegmentedControl.Item`, and the chosen one has `isChecked`. */
export function SegmentedControl({ hasError = false, selectedBackgroundColor, children, ...props }: SegmentedControlProps) {
  const cells = useRef<HTMLDivElement>(null)
  const [options, setOptions] = useState<{ id: string; isChecked: boolean; isDisabled: boolean }[]>([])
  const [readOptions] = useState(() => () => {
    const read = inputsIn(cells.current).map(({ id, checked, disabled }) => ({ id, isChecked: checked, isDisabled: disabled }))
    setOptions((known) => (JSON.stringify(known) === JSON.stringify(read) ? known : read))
  })
  useLayoutEffect(() => {
    readOptions()
    // Options can change places in the page without a render of this component, so the page is observed.
    const observer = new MutationObserver(readOptions)
    observer.observe(cells.current as HTMLElement, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [readOptions])

  const chosen = options.findIndex(({ isChecked }) => isChecked)
  const enabled = options.filter(({ isDisabled }) => !isDisabled)
  const tabStop = (enabled.find(({ isChecked }) => isChecked) ?? enabled[0])?.id
  return (
    <StyledFieldset role="radiogroup" aria-invalid={hasError || undefined} onKeyDown={chooseByKey} {...props}>
      <Cells ref={cells}>
        {chosen >= 0 && (
          <Pill
            aria-hidden
            data-testid="segmented-control-pill"
            color={selectedBackgroundColor}
            isDisabled={options[chosen]?.isDisabled ?? false}
            style={{ '--sc-count': options.length, '--sc-idx': chosen } as CSSProperties}
          />
        )}
        <SegmentedControlContext value={{ tabStop, readOptions }}>{children}</SegmentedControlContext>
      </Cells>
    </StyledFieldset>
  )
}

interface Group {
  /** The id of the only option in the row that the Tab key reaches. */
  tabStop?: string
  readOptions: () => void
}

const SegmentedControlContext = createContext<Group | undefined>(undefined)

const inputsIn = (element: Element | null) => [...(element?.querySelectorAll<HTMLInputElement>('input[type="radio"]') ?? [])]

function chooseByKey(event: KeyboardEvent<HTMLElement>) {
  const options = inputsIn(event.currentTarget).filter(({ disabled }) => !disabled)
  const focused = options.indexOf(document.activeElement as HTMLInputElement)
  const now = focused < 0 ? options.findIndex(({ checked }) => checked) : focused
  const next = entryByKey(event.key, now, options.length)
  if (next === undefined) return
  event.preventDefault()
  const option = options[next]
  option?.focus()
  option?.click()
}

export interface SegmentedControlItemProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'checked' | 'className' | 'children'> {
  isChecked?: boolean
  isDisabled?: boolean
  label?: ReactNode
}

SegmentedControl.Item = function Item({
  id,
  isChecked = false,
  isDisabled = false,
  label,
  'aria-label': ariaLabel = typeof label === 'string' || typeof label === 'number' ? String(label) : undefined,
  onChange = () => {},
  ...props
}: SegmentedControlItemProps) {
  const ownId = useId()
  const inputId = id ?? ownId
  const labelId = `${inputId}-label`
  const group = use(SegmentedControlContext)
  // Until `readOptions` has run, the Tab key reaches the chosen option. A dialog that has just opened looks for its first control even
  // before that, and must find one.
  const tabStop = group?.tabStop ?? (isChecked ? inputId : undefined)
  useLayoutEffect(() => group?.readOptions())
  return (
    <ItemWrapper>
      <ItemInput
        id={inputId}
        checked={isChecked}
        disabled={isDisabled}
        tabIndex={group && tabStop !== inputId ? -1 : 0}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel ? undefined : labelId}
        onChange={onChange}
        {...props}
        type="radio"
      />
      <ItemLabel id={labelId} htmlFor={inputId} aria-hidden>
        <ItemText>{label}</ItemText>
      </ItemLabel>
    </ItemWrapper>
  )
}

const StyledFieldset = kitElement('fieldset')<BarLook>(
  ({ variant, backgroundColor, theme }) => {
    const background = backgroundColor ? colorPalette[backgroundColor] : paletteColorForMode('grey13', 'grey2', theme.mode)
    const isSmall = variant === 'small'
    return {
      boxSizing: 'border-box',
      minWidth: 0,
      margin: 0,
      padding: 0,
      border: `4px solid ${background}`,
      borderRadius: 2,
      background,
      direction: 'ltr',
      fontFamily,
      fontSize: isSmall ? '1.2rem' : '1.6rem',
      lineHeight: isSmall ? '1.4rem' : '2rem',
      letterSpacing: isSmall ? '0.05rem' : '0.025rem',
      '--sc-padding': isSmall ? '6px' : '8px',
      '@media (forced-colors: active)': { '--sc-padding': isSmall ? '7px' : '8px' },
    }
  },
  ({ stretch }) => {
    const fitContent = { width: 'fit-content', maxWidth: '100%' }
    if (stretch === 'fitContent') return fitContent
    return stretch === 'fullWidthMobile' ? ResponsiveStyles.tablet(fitContent) : {}
  },
)

/** Columns of equal width for the options, so that the coloured shape behind the chosen one fits all of them. */
const Cells = kitElement('div')({ position: 'relative', display: 'grid', gridAutoFlow: 'column', gridAutoColumns: 'minmax(0, 1fr)' })

const Pill = kitElement(
  'div',
  'color',
)<{ color?: PaletteColor; isDisabled: boolean }>(({ color, isDisabled, theme }) => ({
  position: 'absolute',
  insetBlock: 0,
  left: 0,
  width: 'calc(100% / var(--sc-count))',
  transform: 'translateX(calc(var(--sc-idx) * 100%))',
  borderRadius: 1,
  background: color ? colorPalette[color] : paletteColorForMode('white', 'grey5', theme.mode),
  pointerEvents: 'none',
  transition: 'transform 200ms ease,width 200ms ease',
  // If the system forces its own colours, backgrounds don't show, so an outline marks the chosen option.
  '@media (forced-colors: active)': { outline: `2px solid ${isDisabled ? 'GrayText' : 'Highlight'}`, outlineOffset: -3 },
}))

const ItemWrapper = kitElement('div')({ position: 'relative', display: 'flex', minWidth: 0 })

/** An option's radio button. It's invisible and covers the whole option, so that clicks reach it. */
const ItemInput = kitElement('input')({
  position: 'absolute',
  inset: 0,
  zIndex: 2,
  width: '100%',
  height: '100%',
  margin: 0,
  opacity: 0,
  cursor: 'pointer',
  '&:disabled': { cursor: 'not-allowed' },
})

const ItemLabel = kitElement('label')(({ theme }) => ({
  position: 'relative',
  zIndex: 1,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  boxSizing: 'border-box',
  width: '100%',
  minWidth: 0,
  padding: 'var(--sc-padding)',
  borderRadius: 1,
  color: paletteColorForMode('grey4', 'grey12', theme.mode),
  fontWeight: 'bold',
  textAlign: 'center',
  transition: 'color 200ms ease',
  'div:hover > &, input:checked + &': { color: paletteColorForMode('grey1', 'grey15', theme.mode) },
  'input:disabled + &': disabledFieldStyle,
  'input:disabled:hover + &': { color: colorPalette.grey9 },
  'input:focus-visible + &': { ...focusRingStyle({ theme }), '@media (forced-colors: active)': { outlineOffset: -6 } },
}))

/** An option's text. It wraps between words or syllables, so that it isn't cut off. */
const ItemText = kitElement('span')(oneLine, { whiteSpace: 'normal', overflowWrap: 'normal', hyphens: 'auto' })
