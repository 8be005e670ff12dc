import { observer } from 'mobx-react-lite'
import { type CSSProperties, type MouseEvent, type ReactNode, type Ref, use } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../buttons'
import { ArrowLeftIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { SurfaceTheme } from '../theme/theme-provider'
import { widgetTheme } from '../theme/window-theme'
import { colorPalette, pickForMode, type ThemeMode } from '../tokens'
import { messages } from './messages'
import { RouteHistoryContext } from './routes'
import { ScreenServicesContext } from './screen-services'

interface NavBarProps {
  level?: 'primary' | 'secondary'
  /** How the bar's content is distributed along the bar. */
  justify?: CSSProperties['justifyContent']
  /** Adds a back button at the beginning of the bar. */
  back?: boolean
  shadow?: boolean
  theme?: ThemeMode
  className?: string
  /** Called when the back button is clicked, instead of opening the previous screen. */
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void
  measureRef?: Ref<HTMLElement>
  children?: ReactNode
}

/** The bar at the top of a screen. */
export const NavBar = observer((props: NavBarProps) => {
  const { level = 'primary', justify = 'flex-end', back = false, shadow = true, theme, className, onClick, measureRef, children } = props
  const mode = widgetTheme(theme)
  const route = use(RouteHistoryContext)
  const { trackClick, goBack } = use(ScreenServicesContext)
  const leave = (event: MouseEvent<HTMLButtonElement>) => {
    trackClick('back')
    const { backRoute, nextBackRoute } = route.location.state ?? {}
    if (onClick) onClick(event)
    else if (backRoute) route.push(backRoute, nextBackRoute && { backRoute: nextBackRoute })
    else goBack('/plans')
  }
  return (
    <SurfaceTheme mode={mode}>
      <Bar ref={measureRef} className={className} level={level} hasShadow={shadow} style={{ justifyContent: justify }}>
        {back && (
          <Button
            variant="secondary"
            disabled={route.length === 1}
            onClick={leave}
            style={{ minHeight: 44, marginInlineEnd: justify === 'flex-end' ? 'auto' : undefined }}
          >
            <ArrowLeftIcon />
            {translate(messages.back)}
          </Button>
        )}
        {children}
      </Bar>
    </SurfaceTheme>
  )
})

const shadows = { light: '0 1px 3px rgba(21,21,21,0.2)', dark: '0 2px 8px rgba(0,0,0,0.5)' }

const Bar = kitElement('nav')<{ level: 'primary' | 'secondary'; hasShadow: boolean }>(({ level, hasShadow, theme: { mode } }) => ({
  position: 'relative',
  zIndex: 1,
  display: 'flex',
  flexShrink: 0,
  alignItems: 'center',
  gap: 16,
  boxSizing: 'border-box',
  minHeight: level === 'primary' ? 64 : 52,
  paddingInline: 24,
  background: colorPalette[pickForMode({ light: 'white', dark: level === 'primary' ? 'grey3' : 'grey4' } as const, mode)],
  boxShadow: hasShadow ? pickForMode(shadows, mode) : 'none',
  '& > :is(a, button)': { flexShrink: 1 },
}))
