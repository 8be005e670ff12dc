import { keyframes } from '@emotion/react'
import { arrow, autoUpdate, flip, offset as offsetBy, type Placement, type Side, shift, useFloating } from '@floating-ui/react-dom'
import {
  type ComponentPropsWithoutRef,
  cloneElement,
  createContext,
  type HTMLAttributes,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useState,
} from 'react'
import { fadeIn } from './buttons'
import { focusVisibleRing } from './focus'
import { AlertIcon } from './icons/icons'
import { kitElement } from './kit-element'
import { Layer, landmarkOf } from './layers/layer'
import { Paragraph } from './text'
import { currentTheme } from './theme/theme'
import { SurfaceTheme } from './theme/theme-provider'
import { colorPalette, type PaletteColor, pickForMode, ThemeMode } from './tokens'
import { useTooltipVisibility } from './tooltip-visibility'
import { createUniqueId } from './unique-id'

export interface TooltipProps extends Omit<ComponentPropsWithoutRef<'span'>, 'title'> {
  /** The element that opens the tooltip when it's pointed at, focused or tapped. */
  toggleElement: ReactNode
  /**
   * True if the element that opens the tooltip is a button or another control. Otherwise the tooltip makes the element reachable by
   * keyboard.
   */
  isToggleInteractive?: boolean
  /** Accessible name of the toggle. */
  ariaLabel?: string
  title?: string
  text?: string
  /** Content of the tooltip, shown in place of `title` and `text`. */
  children?: ReactNode
  /** The side of the opening element on which the tooltip appears. If there's no room, it appears on another side. */
  placement?: Placement
  /** Distance in pixels between the tooltip and the element that opens it. */
  offset?: number
  backgroundColor?: PaletteColor
  /** Makes the tooltip wider, for longer texts. */
  large?: boolean
  /** Begins the tooltip's text with an error icon. */
  error?: boolean
  hideArrow?: boolean
  /** Lets the element that opens the tooltip flow with the text around it. */
  inline?: boolean
  isDisabled?: boolean
  isTouchDisabled?: boolean
  /** Keeps the tooltip open, for example for the error of a field. */
  active?: boolean
  /**
   * For the buttons that make an interval of a ride longer: places the tooltip further away, and fades it out for good after 20 seconds.
   */
  extendInterval?: boolean
  onOpenChange?: (isOpen: boolean) => void
}

/** True inside an open tooltip. */
export const TooltipOpenContext = createContext(false)

/** A bubble that explains the element which opens it. */
export function Tooltip({
  toggleElement,
  isToggleInteractive = false,
  ariaLabel,
  title,
  text,
  children,
  placement = 'top',
  extendInterval = false,
  offset = extendInterval ? 24 : 12,
  backgroundColor,
  large = false,
  error = false,
  hideArrow = false,
  isDisabled = false,
  isTouchDisabled = false,
  active = false,
  onOpenChange,
  ...toggleProps
}: TooltipProps) {
  const [id] = useState(() => createUniqueId('mosswhorl-tooltip'))
  const [toggle, setToggle] = useState<HTMLElement | null>(null)
  const [bubble, setBubble] = useState<HTMLElement | null>(null)
  const [arrowElement, setArrowElement] = useState<HTMLElement | null>(null)
  const { isOpen, isHoverable, hide, toggleHandlers, bubbleHandlers } = useTooltipVisibility({
    toggle,
    bubble,
    isDisabled: isDisabled || active,
    isTouchDisabled,
    isToggleInteractive,
  })
  useOpenNotifications(isOpen, onOpenChange)

  const isShown = isOpen || active
  const position = useFloating({
    // Closed bubbles aren't measured.
    elements: { reference: isShown ? toggle : null, floating: bubble },
    strategy: 'fixed',
    placement,
    middleware: [offsetBy(offset), flip(), shift({ padding: 8 }), arrow({ element: arrowElement, padding: 8 })],
    whileElementsMounted: autoUpdate,
  })
  const tip = position.middlewareData.arrow
  const { mode } = currentTheme()
  const color = backgroundColor ?? pickForMode({ light: 'grey3', dark: 'grey5' } as const, mode)
  return (
    <TooltipOpenContext value={isShown}>
      <TooltipToggle
        ref={setToggle}
        isToggleInteractive={isToggleInteractive}
        ariaLabel={ariaLabel}
        descriptionId={isDisabled && !active ? undefined : id}
        {...toggleProps}
        {...toggleHandlers}
      >
        {toggleElement}
      </TooltipToggle>
      <Layer isOpen={isShown} close={active ? undefined : hide} host={landmarkOf(toggle)} data-mosswhorl-tooltip-portal="true">
        {(!isDisabled || active) && (
          <FloatingContainer
            ref={setBubble}
            isShown={isShown}
            isFading={extendInterval}
            style={position.floatingStyles}
            data-placement={placement}
            data-resolved-placement={position.placement}
            {...(isHoverable && bubbleHandlers)}
          >
            <SurfaceTheme mode={isLight(color) ? ThemeMode.Light : ThemeMode.Dark}>
              <Bubble id={id} role={active ? undefined : 'tooltip'} color={color} large={large}>
                {error && <AlertIcon size={14} color="errorDark" />}
                <div>
                  {children ?? (
                    <>
                      {title && (
                        <Paragraph level="small" weight="bold">
                          {title}
                        </Paragraph>
                      )}
                      {text && <Paragraph level="small">{text}</Paragraph>}
                    </>
                  )}
                </div>
              </Bubble>
            </SurfaceTheme>
            {!hideArrow && (
              <Arrow
                ref={setArrowElement}
                color={color}
                style={{ left: tip?.x, top: tip?.y, [sideToToggle(position.placement)]: -arrowSize / 2 }}
              />
            )}
          </FloatingContainer>
        )}
      </Layer>
    </TooltipOpenContext>
  )
}

/**
 * Calls `onOpenChange` with true when a tooltip opens. Each of these calls is followed by one with false, even if the tooltip is removed.
 */
function useOpenNotifications(isOpen: boolean, onOpenChange: TooltipProps['onOpenChange']) {
  const opened = useEffectEvent(() => {
    onOpenChange?.(true)
    return onOpenChange
  })
  const closed = useEffectEvent((told: TooltipProps['onOpenChange']) => told && (onOpenChange ?? told)(false))
  useLayoutEffect(() => {
    if (!isOpen) return
    const told = opened()
    return () => closed(told)
  }, [isOpen])
}

interface TooltipToggleProps extends ComponentPropsWithoutRef<'span'> {
  ref: (element: HTMLElement | null) => void
  isToggleInteractive: boolean
  inline?: boolean
  ariaLabel?: string
  descriptionId?: string
}

function TooltipToggle({ isToggleInteractive, ariaLabel, descriptionId, children, ...props }: TooltipToggleProps) {
  const id = useId()
  const description = { 'aria-describedby': descriptionId, ...(ariaLabel && { 'aria-label': ariaLabel }) }
  if (isToggleInteractive) {
    return (
      <Toggle {...props}>
        {isValidElement(children) ? cloneElement(children as ReactElement<HTMLAttributes<HTMLElement>>, description) : children}
      </Toggle>
    )
  }
  // Only an element with a role can have an accessible name. Without `ariaLabel`, the element that opens the tooltip is named by its
  // content.
  const name = ariaLabel ? { role: 'img' } : { id, role: 'group', 'aria-labelledby': id }
  return (
    <Toggle tabIndex={0} {...name} {...description} {...props}>
      {children}
    </Toggle>
  )
}

const Toggle = kitElement('span')<{ inline?: boolean }>(
  ({ inline }) => ({ display: inline ? 'inline' : 'inline-flex' }),
  focusVisibleRing,
  {
    // If a small icon opens the tooltip, this extends the area in which it reacts to touch by 8 px, as wet fingers miss easily.
    '&[role="img"]': {
      position: 'relative',
      isolation: 'isolate',
      '&::before': { content: '""', position: 'absolute', zIndex: -1, inset: -8 },
    },
  },
)

const FloatingContainer = kitElement('div')<{ isShown: boolean; isFading: boolean }>(({ isShown, isFading }) => ({
  width: 'max-content',
  visibility: isShown ? 'visible' : 'hidden',
  // Hides the tooltip at once. Without this, the setting for reduced motion would give it a short transition.
  '&, & > *': { transition: 'none' },
  ...(isShown && { animation: isFading ? `${fadeIn} 200ms, ${fadeOut} 600ms 20s forwards` : `${fadeIn} 200ms` }),
}))

const fadeOut = keyframes({ to: { opacity: 0, visibility: 'hidden' } })

const Bubble = kitElement(
  'div',
  'color',
)<{ color: PaletteColor; large: boolean }>(({ color, large }) => ({
  display: 'flex',
  gap: 8,
  boxSizing: 'border-box',
  maxWidth: large ? 348 : 280,
  padding: '8px 12px',
  borderRadius: 4,
  background: colorPalette[color],
  boxShadow: '0 2px 12px rgba(0,0,0,0.4)',
  // Aligns the tooltip's icon with the first line of its text.
  '& > span': { height: '2.2rem', flexShrink: 0 },
}))

const arrowSize = 10

const Arrow = kitElement(
  'div',
  'color',
)<{ color: PaletteColor }>(({ color }) => ({
  position: 'absolute',
  width: arrowSize,
  height: arrowSize,
  background: colorPalette[color],
  rotate: '45deg',
}))

/** The side of a tooltip that faces the element which opens it. */
const sideToToggle = (placement: Placement) =>
  ({ top: 'bottom', right: 'left', bottom: 'top', left: 'right' })[placement.split('-')[0] as Side]

const isLight = (color: PaletteColor) => {
  const [red = 0, green = 0, blue = 0] = colorPalette[color].match(/\w\w/g)?.map((digits) => Number.parseInt(digits, 16)) ?? []
  return red * 0.3 + green * 0.6 + blue * 0.1 > 140
}
