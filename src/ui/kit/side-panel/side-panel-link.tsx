import { observer } from 'mobx-react-lite'
import type { ComponentType, CSSProperties, KeyboardEvent, MouseEvent, ReactNode } from 'react'
import { focusVisibleRing } from '../focus'
import type { IconProps } from '../icons/icon'
import { kitElement } from '../kit-element'
import { colorPalette, defaultTextColor, paletteColorForMode } from '../tokens'
import type { PanelConfig } from './navigation-store'
import { useSidePanelService } from './side-panel-context'

export interface SidePanelLinkProps<Props extends object> {
  /** The component that the panel shows. */
  component: ComponentType<Props>
  props?: Props
  /** Settings of the panel that the link opens. They also select the panel's place in the window. */
  config?: PanelConfig
  /** Lets another click close the panel. */
  toggleable?: boolean
  /** Called when the link is clicked. `preventDefault` keeps the panel closed. */
  onClick?: (event: MouseEvent<HTMLElement>) => void
  disabled?: boolean
  /** The link looks the same whether its panel is open or closed. */
  hideActiveState?: boolean
  isMenuItem?: boolean
  /** Makes the link a button for keyboards and screen readers. Only for links that contain no other control. */
  asButton?: boolean
  icon?: ComponentType<IconProps>
  text?: ReactNode
  children?: ReactNode
  title?: string
  automationId?: string
  ariaLabel?: string
  className?: string
  style?: CSSProperties
}

/** A link that opens a component in the side panel. */
export const SidePanelLink = observer(<Props extends object>(all: SidePanelLinkProps<Props>) => {
  const { component, props, config, toggleable = false, onClick, disabled = false, hideActiveState, asButton } = all
  const { isMenuItem = false, icon: LinkIcon, text, children, automationId, ariaLabel, title, className, style } = all
  const service = useSidePanelService()
  const isActive = !hideActiveState && service.showSidePanel && service.component === component
  const open = (event: MouseEvent<HTMLElement>) => {
    if (service.isDisabled) return
    event.stopPropagation()
    if (disabled) return
    onClick?.(event)
    if (!event.defaultPrevented) service.handleLinkClick(toggleable, component, props, config)
  }
  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    if (!event.repeat) event.currentTarget.click()
  }
  const button = asButton && {
    role: 'button',
    tabIndex: disabled ? undefined : 0,
    'aria-disabled': disabled || undefined,
    onKeyDown: press,
  }
  return (
    <Link
      id={automationId}
      aria-label={ariaLabel}
      onClick={open}
      title={title}
      className={className}
      style={style}
      isMenuItem={isMenuItem}
      isActive={isActive}
      isDisabled={disabled}
      {...button}
    >
      {LinkIcon && <LinkIcon size={16} />}
      {children ?? text}
    </Link>
  )
})

const Link = kitElement('div')<{ isMenuItem: boolean; isActive: boolean; isDisabled: boolean }>(
  focusVisibleRing,
  ({ isDisabled }) => ({ cursor: isDisabled ? 'default' : 'pointer' }),
  ({ isMenuItem, isActive, theme: { mode } }) => {
    if (!isMenuItem) return {}
    const active = colorPalette[defaultTextColor(mode)]
    return {
      display: 'flex',
      alignItems: 'center',
      gap: 8,
      padding: '12px 20px',
      borderInlineStart: '4px solid transparent',
      color: isActive ? active : paletteColorForMode('grey7', 'grey10', mode),
      '& svg': { fill: 'currentColor' },
      '&:hover, &:focus': { color: active },
    }
  },
)
