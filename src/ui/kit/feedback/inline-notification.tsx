import { keyframes } from '@emotion/react'
import { observer } from 'mobx-react-lite'
import type { ComponentType, CSSProperties, ReactNode } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button, fadeIn, PressableTag } from '../buttons'
import type { IconProps } from '../icons/icon'
import { AlertOutlineIcon, CheckCircleIcon, CloseIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { Paragraph } from '../text'
import { SurfaceTheme } from '../theme/theme-provider'
import { widgetTheme } from '../theme/window-theme'
import { colorPalette, type PaletteColor, pickForMode, ThemeMode } from '../tokens'
import { messages } from './messages'

type NotificationType = 'info' | 'success' | 'error' | 'warning' | 'update' | 'resume' | 'banner'
type NotificationSize = 'small' | 'large' | 'stretch'

export interface InlineNotificationProps {
  text?: ReactNode
  /** Content shown in place of `text`. */
  children?: ReactNode
  type?: NotificationType
  size?: NotificationSize
  /** With `top`, the message is a bar across the top of its container, and must be the container's first child. */
  position?: 'top'
  theme?: ThemeMode
  /** False hides the icon. */
  icon?: boolean
  /** An icon to show in place of the usual one for this kind of message. */
  iconName?: ComponentType<IconProps>
  /** Shows the message as a round badge. */
  bubble?: boolean
  /** Unfolds the message when it appears. */
  animate?: boolean
  onClick?: () => void
  useCloseButton?: boolean
  onClose?: () => void
  className?: string
  style?: CSSProperties
  automationId?: string
}

const signs: Partial<Record<NotificationType, ComponentType<IconProps>>> = { error: AlertOutlineIcon, success: CheckCircleIcon }

/** A message in a panel or across the top of a screen. */
export const InlineNotification = observer((props: InlineNotificationProps) => {
  const { text, children = text, type = 'info', size, position, theme, icon = true, bubble, animate } = props
  const { iconName: Sign = signs[type], onClick, useCloseButton, onClose, className, style, automationId } = props
  const { mode, color } = looks[type](widgetTheme(theme))
  const hasIcon = position !== 'top' && icon && Sign
  const content = (
    <>
      {hasIcon && <Sign size={18} />}
      <Paragraph tag="div" level="small">
        {children}
      </Paragraph>
    </>
  )
  return (
    <SurfaceTheme mode={mode}>
      <Box
        id={automationId}
        role={type === 'error' ? 'alert' : 'status'}
        color={color}
        size={size}
        position={position}
        bubble={bubble}
        animate={animate}
        className={className}
        style={style}
      >
        {onClick ? <PressableContent onClick={() => onClick()}>{content}</PressableContent> : <Content>{content}</Content>}
        {useCloseButton && (
          <Button
            variant="secondary"
            level="small"
            isSquare
            aria-label={translate(messages.close)}
            onClick={onClose}
            style={{ position: 'absolute', top: 8, insetInlineEnd: 8, border: 'none' }}
          >
            <CloseIcon />
          </Button>
        )}
      </Box>
    </SurfaceTheme>
  )
})

/** The message's background colour, and whether texts and icons on it take their colours from the light or the dark theme. */
type Look = (theme: ThemeMode) => { mode: ThemeMode; color: PaletteColor }

const always =
  (color: PaletteColor, mode = ThemeMode.Dark): Look =>
  () => ({ mode, color })
const neutral: Look = (mode) => ({ mode, color: pickForMode({ light: 'grey13', dark: 'grey5' } as const, mode) })

const looks: Record<NotificationType, Look> = {
  info: neutral,
  banner: neutral,
  success: always('green1'),
  error: always('red2'),
  warning: always('yellow2', ThemeMode.Light),
  update: always('blue2'),
  resume: always('blue1'),
}

const unfold = keyframes({ from: { opacity: 0, gridTemplateRows: '0fr' }, to: { opacity: 1, gridTemplateRows: '1fr' } })

const diameters = { small: 24, large: 40, stretch: 32, normal: 32 }

const Box = kitElement(
  'div',
  'color',
  'size',
)<{ color: PaletteColor; size?: NotificationSize; position?: 'top'; bubble?: boolean; animate?: boolean }>(
  ({ color, size, position, bubble, animate }) => ({
    position: 'relative',
    display: 'grid',
    gridTemplateRows: '1fr',
    boxSizing: 'border-box',
    width: size === 'stretch' ? '100%' : 'fit-content',
    borderRadius: 2,
    background: colorPalette[color],
    // A message at the top takes up room of its own, so that it covers no other content.
    ...(position === 'top' && { flexShrink: 0, width: '100%', borderRadius: 0, textAlign: 'center' }),
    ...(bubble && { width: diameters[size ?? 'normal'], height: diameters[size ?? 'normal'], borderRadius: '50%' }),
    ...(animate && { animation: `${unfold} 200ms ease-out`, '& > *': { animation: `${fadeIn} 200ms 200ms backwards` } }),
    '--notification-padding': bubble ? 0 : size === 'small' ? '4px 8px' : size === 'large' ? '16px 20px' : '8px 16px',
  }),
)

const contentStyle = {
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 12,
  minHeight: 0,
  padding: 'var(--notification-padding)',
  overflow: 'hidden',
}
const Content = kitElement('div')(contentStyle)
const PressableContent = kitElement(PressableTag)(contentStyle)
