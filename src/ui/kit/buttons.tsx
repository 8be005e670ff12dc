import { type CSSObject, keyframes, type Theme } from '@emotion/react'
import {
  Children,
  type ComponentPropsWithRef,
  type ElementType,
  isValidElement,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react'
import { focusRingTransitions, focusVisibleRing } from './focus'
import { kitElement } from './kit-element'
import { LoadingSpinner } from './spinner'
import { oneLine } from './text'
import { colorPalette, fontFamily, paletteColorForMode, ResponsiveStyles } from './tokens'

export const buttonReset: CSSObject = {
  padding: 0,
  border: 'none',
  backgroundColor: 'inherit',
  fontSize: 'inherit',
  fontWeight: 'inherit',
  textDecoration: 'none',
  cursor: 'pointer',
  transition: `all 200ms ease-out,${focusRingTransitions}`,
}

/** Style of disabled buttons. Checks the `disabled` attribute, as links drawn as buttons never match the selector `:disabled`. */
export const disabledLook: CSSObject = { '&[disabled]': { cursor: 'not-allowed', opacity: 0.45 } }

export const linkReset: CSSObject = {
  boxSizing: 'border-box',
  background: 'transparent',
  color: 'inherit',
  font: 'inherit',
  textDecoration: 'none',
  '&:hover, &:focus': { color: 'inherit', textDecoration: 'none' },
}

/** CSS animation that fades an element in. Duration and easing are set where it's used. */
export const fadeIn = keyframes({ from: { opacity: 0 }, to: { opacity: 1 } })

type ButtonVariant = 'primary' | 'secondary' | 'overlay' | 'temp'
type ButtonLevel = 'small' | 'medium' | 'large'

interface ButtonLook {
  variant?: ButtonVariant
  level?: ButtonLevel
  /** Makes the button a square for a single icon. Such a button needs an `aria-label`. */
  isSquare?: boolean
  stretch?: 'auto' | 'wide' | 'fullWidth'
  /** Makes the button as wide as its container on phones. */
  fullWidthMobile?: boolean
  /** Shows a spinner in place of the button's label, and ignores clicks and keys. */
  isLoading?: boolean
}

export interface ButtonProps extends ButtonLook, ComponentPropsWithRef<'button'> {
  tag?: ElementType
  /** Turns the button into a link to this address. */
  href?: string
}

const sizes = {
  small: { height: 24, padding: 8, fontSize: '1.2rem', icon: 10 },
  medium: { height: 34, padding: 16, fontSize: '1.6rem', icon: 14 },
  large: { height: 44, padding: 20, fontSize: '1.9rem', icon: 18 },
}

/** A button. With `onClick` it doesn't submit the form around it, unless `type` says so. */
export function Button({
  variant = 'primary',
  level = 'medium',
  isLoading,
  tag,
  type,
  onClick,
  disabled,
  children,
  ...props
}: ButtonProps) {
  const element = tag ?? (props.href ? 'a' : 'button')
  const activate = (event: MouseEvent<HTMLButtonElement>) => {
    // The Enter key and submitted forms press even a button that is loading, and links ignore `disabled`, so both are stopped here.
    if (isLoading || disabled) event.preventDefault()
    else onClick?.(event)
  }
  return (
    <ButtonElement
      tag={element}
      type={type ?? (element === 'button' && onClick ? 'button' : undefined)}
      variant={variant}
      level={level}
      isLoading={isLoading}
      aria-busy={isLoading}
      disabled={disabled}
      onClick={activate}
      onKeyDown={pressOnce}
      {...props}
    >
      {isLoading === undefined ? partsOf(children) : <ChildWrapper isLoading={isLoading}>{partsOf(children)}</ChildWrapper>}
      {isLoading && (
        <Loading>
          <LoadingSpinner isDecorative size={sizes[level].icon} variant={variant === 'secondary' ? undefined : 'overlay'} />
        </Loading>
      )}
    </ButtonElement>
  )
}

/** Handles the keys of a button so that a held Enter key presses it only once. The browser would press it again and again. */
export const pressOnce = (event: KeyboardEvent) => event.repeat && event.key === 'Enter' && event.preventDefault()

/**
 * Wraps each part of a button's label in an element, as only text in an element of its own can end with an ellipsis. Adjacent texts stay
 * together.
 */
function partsOf(children: ReactNode) {
  const parts: ReactNode[][] = []
  let last: ReactNode
  for (const child of Children.toArray(children)) {
    if (parts.length > 0 && !isValidElement(child) && !isValidElement(last)) parts.at(-1)?.push(child)
    else parts.push([child])
    last = child
  }
  // biome-ignore lint/suspicious/noArrayIndexKey: a part has no other key.
  return parts.map((part, index) => <Part key={index}>{part}</Part>)
}

const row: CSSObject = { display: 'flex', alignItems: 'center', justifyContent: 'center', gap: 8 }

const looks: Record<ButtonVariant, (theme: Theme) => { color: string; rest: CSSObject; active: CSSObject }> = {
  primary: () => ({
    color: colorPalette.white,
    rest: { background: colorPalette.red },
    active: { background: colorPalette.redHoverDark },
  }),
  secondary: ({ mode }) => {
    const color = paletteColorForMode('grey1', 'grey15', mode)
    return { color, rest: { background: 'transparent', border: `1px solid ${colorPalette.grey9}` }, active: { borderColor: color } }
  },
  overlay: () => ({
    color: colorPalette.grey15,
    rest: { background: 'transparent', border: `1px solid ${colorPalette.grey15}` },
    active: { background: 'rgba(255,255,255,0.1)' },
  }),
  temp: () => ({ color: colorPalette.white, rest: { background: colorPalette.temp }, active: { filter: 'brightness(90%)' } }),
}

const lookProps: (keyof ButtonLook)[] = ['variant', 'level', 'isSquare', 'stretch', 'fullWidthMobile', 'isLoading']

const ButtonElement = kitElement('button', ...lookProps)<ButtonLook>(
  buttonReset,
  {
    ...row,
    position: 'relative',
    boxSizing: 'border-box',
    flexShrink: 0,
    minWidth: 0,
    maxWidth: '100%',
    borderRadius: 2,
    fontFamily,
    fontWeight: 600,
    lineHeight: 1,
    whiteSpace: 'nowrap',
    userSelect: 'none',
  },
  focusVisibleRing,
  disabledLook,
  ({ variant = 'primary', level = 'medium', theme }) => {
    const { height, padding, fontSize, icon } = sizes[level]
    const { color, rest, active } = looks[variant](theme)
    return {
      ...rest,
      // The button grows with large icons.
      height: 'fit-content',
      minHeight: height,
      paddingInline: padding,
      fontSize,
      color,
      '& svg': { width: icon, height: icon, fill: color, transition: 'fill 200ms' },
      '&:is(:hover, :active, :focus):not([disabled])': active,
    }
  },
  // Extends the area in which a small button reacts to touch by 4 px, as wet fingers miss easily.
  ({ level }) => level === 'small' && { '&::after': { content: '""', position: 'absolute', inset: -4 } },
  ({ isSquare, level = 'medium' }) => isSquare && { width: 'fit-content', minWidth: sizes[level].height, padding: 0 },
  ({ stretch }) => stretch && { auto: {}, wide: { minWidth: 200 }, fullWidth: { width: '100%' } }[stretch],
  ({ fullWidthMobile }) => fullWidthMobile && ResponsiveStyles.tabletMax({ width: '100%' }),
  ({ isLoading }) => isLoading && { pointerEvents: 'none', '&[disabled]': { opacity: 1 } },
)

const Part = kitElement('span')(oneLine, { '&:has(svg)': { display: 'contents' } })

/** A button's label. While the button is loading, the label is invisible, but still gives the button its width and accessible name. */
const ChildWrapper = kitElement('span')<{ isLoading: boolean }>(row, ({ isLoading }) => ({
  minWidth: 0,
  opacity: isLoading ? 0 : 1,
  transition: 'opacity 300ms ease',
}))

const Loading = kitElement('span')(row, { position: 'absolute', inset: 0, animation: `${fadeIn} 300ms ease` })

/** A button without any style, for components that bring their own. */
export const UnstyledButton = kitElement('button')(buttonReset)

export interface PressableTagProps extends Omit<ComponentPropsWithRef<'div'>, 'onClick'> {
  onClick: (event?: MouseEvent<HTMLDivElement>) => void
  /** Makes the element a toggle button. True means that it's pressed. */
  isActive?: boolean
  disabled?: boolean
}

/** A whole card or tile that acts as a button. Controls inside it still react to their own keys, and links inside it to clicks. */
export function PressableTag({ onClick, isActive, disabled = false, onKeyDown, ...props }: PressableTagProps) {
  const press = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event)
    if (event.target !== event.currentTarget) return
    if (event.key === ' ') event.preventDefault()
    else if (event.key !== 'Enter' || event.defaultPrevented) return
    if (!event.repeat && !disabled) onClick()
  }
  return (
    <Pressable
      role="button"
      tabIndex={0}
      aria-disabled={disabled}
      aria-pressed={isActive}
      onClick={(event) => !disabled && !isForInnerLink(event) && onClick(event)}
      onKeyDown={press}
      {...props}
    />
  )
}

/** True if a click on a card that acts as a button was meant for a link inside the card. */
export const isForInnerLink = ({ target, currentTarget }: MouseEvent) => {
  const link = (target as Element).closest('a, [role="link"]')
  return link !== null && link !== currentTarget && currentTarget.contains(link)
}

const Pressable = kitElement('div')({ cursor: 'pointer', '&[aria-disabled="true"]': { pointerEvents: 'none' } }, focusVisibleRing)
