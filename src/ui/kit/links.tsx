import styled from '@emotion/styled'
import type { ComponentType, CSSProperties, ElementType, KeyboardEvent, MouseEvent, ReactNode } from 'react'
import { resolveAllowedExternalUrl } from '../../core/external-url'
import { describeError } from '../../core/logging/errors'
import { callMain } from '../../core/window-calls'
import { machine } from '../../platform/machine'
import { linkReset, UnstyledButton } from './buttons'
import { focusVisibleRing } from './focus'
import type { IconProps } from './icons/icon'
import { kitElement } from './kit-element'
import { Paragraph } from './text'
import { currentTheme } from './theme/theme'
import { colorPalette, defaultTextColor, fontFamily, type PaletteColor, type ThemeMode, typographyScale } from './tokens'

/**
 * Opens an address in the system's browser or mail program. Returns false if the address isn't allowed. A path such as "/help" is opened on
 * the site `base`.
 */
export function openExternalUrl(url: unknown, base?: string, warn: (message: string) => void = console.warn): boolean {
  const allowed = resolveAllowedExternalUrl(url, base)
  if (!allowed) {
    warn(`Refused to open an external URL outside the allowlist: ${describeError(url)}`)
    return false
  }
  callMain(machine, 'open-external-url', allowed).catch((error) => warn(`Could not open ${allowed} externally: ${describeError(error)}`))
  return true
}

/**
 * Props that make an `a` element without `href` work as a link, with a link's role, focus and Enter key. Without `href`, the element can't
 * leave the page by itself.
 */
export const linkWithoutAddress = {
  role: 'link',
  tabIndex: 0,
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
    // Repeats of a held Enter key don't count, as they would open one browser tab after another.
    if (event.key === 'Enter' && event.target === event.currentTarget && !event.repeat) event.currentTarget.click()
  },
}

type ClickHandler = (event: MouseEvent<HTMLElement>) => void

export const externalLinkClickHandler =
  (href: string, disabled?: boolean, onClick?: ClickHandler): ClickHandler =>
  (event) => {
    event.preventDefault()
    if (disabled) return
    openExternalUrl(href)
    onClick?.(event)
  }

interface LinkContent {
  text?: ReactNode
  /** Content shown in place of `text`. */
  children?: ReactNode
  color?: PaletteColor
  /** Id of the link's element. */
  automationId?: string
  className?: string
}

export interface ExternalLinkProps extends LinkContent {
  href: string
  /** A component that draws the link in place of an `a` element. */
  element?: ElementType
  level?: 'micro' | 'small' | 'medium' | 'large' | 'default'
  underline?: boolean
  /** Underlines the link while the mouse is over it. */
  textLink?: boolean
  /** Whether the surface behind the link is light or dark. Defaults to the theme of the component around it. */
  theme?: ThemeMode
  disabled?: boolean
  onClick?: ClickHandler
  style?: CSSProperties
}

/** A text that opens an address outside of the application when it's clicked. */
export function ExternalLink({
  href,
  text,
  children,
  element,
  level = 'default',
  theme,
  disabled,
  onClick,
  automationId,
  ...props
}: ExternalLinkProps) {
  const { mode } = currentTheme()
  return (
    <ExternalAnchor
      as={element}
      url={href}
      id={automationId}
      level={level}
      theme={{ mode: theme ?? mode }}
      aria-disabled={disabled}
      onClick={externalLinkClickHandler(href, disabled, onClick)}
      {...linkWithoutAddress}
      {...props}
    >
      {children ?? text}
    </ExternalAnchor>
  )
}

interface ExternalLinkLook extends Required<Pick<ExternalLinkProps, 'level'>>, Pick<ExternalLinkProps, 'underline' | 'textLink' | 'color'> {
  url: string
}

const externalLinkSizes = {
  ...typographyScale.paragraph,
  default: typographyScale.paragraph.large,
  large: { fontSize: '2.4rem', lineHeight: 1.5, fontWeight: 600 },
}

const ownProps = ['as', 'color', 'level', 'textLink', 'theme', 'underline']

const ExternalAnchor = styled('a', { shouldForwardProp: (name) => !ownProps.includes(name) })<ExternalLinkLook>(
  { fontFamily, cursor: 'pointer', '&[aria-disabled="true"]': { cursor: 'not-allowed', opacity: 0.45 } },
  focusVisibleRing,
  ({ level, color, underline, textLink, theme }) => ({
    ...externalLinkSizes[level],
    color: colorPalette[color ?? defaultTextColor(theme.mode)],
    textDecoration: underline ? 'underline' : 'none',
    ...(textLink && { '&:hover': { textDecoration: 'underline' } }),
  }),
)

export interface TextLinkProps extends LinkContent {
  /** An address that the link opens outside of the application. Without it, the link is a button. */
  href?: string
  target?: string
  icon?: ComponentType<IconProps>
  iconSide?: 'left' | 'right'
  level?: 'micro' | 'small' | 'medium' | 'large'
  /** Draws a red line under the link's text. */
  showBorder?: boolean
  /** Makes the text semibold. */
  emphasis?: boolean
  onClick?: ClickHandler
}

const iconSizes = { micro: 12, small: 14, medium: 16, large: 18 }

/** A text with an icon that works as a link or a button. */
export function TextLink({
  href,
  target,
  className,
  icon: LinkIcon,
  iconSide = 'left',
  text,
  children,
  level = 'large',
  color,
  showBorder = false,
  emphasis,
  onClick,
  automationId,
}: TextLinkProps) {
  const { mode } = currentTheme()
  const drawn = color ?? defaultTextColor(mode)
  const margins = iconSide === 'left' ? '0 8px 0 12px' : '0 12px 0 8px'
  return (
    <LinkRow
      id={automationId}
      className={className}
      isReversed={iconSide === 'right'}
      draggable={false}
      {...(href ? { tag: 'a', target, onClick: externalLinkClickHandler(href), ...linkWithoutAddress } : { type: 'button', onClick })}
    >
      {LinkIcon && <LinkIcon size={iconSizes[level]} color={drawn} style={{ margin: margins }} />}
      <LinkLabel tag="span" level={level} weight={emphasis ? 'semibold' : 'normal'} color={drawn} showBorder={showBorder}>
        {children ?? text}
      </LinkLabel>
    </LinkRow>
  )
}

const LinkRow = kitElement(UnstyledButton)<{ isReversed: boolean }>(linkReset, focusVisibleRing, ({ isReversed }) => ({
  display: 'flex',
  alignItems: 'center',
  cursor: 'pointer',
  ...(isReversed && { flexDirection: 'row-reverse', justifyContent: 'flex-end' }),
}))

const LinkLabel = styled(Paragraph, { shouldForwardProp: (name) => name !== 'showBorder' })<{ showBorder: boolean }>(({ showBorder }) => ({
  borderBottom: `1px solid ${showBorder ? colorPalette.red : 'transparent'}`,
  transition: 'all 200ms ease-out',
  'a:hover > &, button:hover > &': { borderBottomColor: 'currentColor' },
}))
