import { Global } from '@emotion/react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useEffect, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { UnstyledButton } from '../buttons'
import { focusVisibleRing } from '../focus'
import { Icon } from '../icons/icon'
import { CloseIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { useOwnClicks } from '../layers/layer'
import { colorPalette, fontFamily } from '../tokens'
import { messages } from './messages'
import { ScreenServicesContext } from './screen-services'
import { PageWindowFrame, TitleBarContext } from './window-frame'

interface TitleBarProps {
  /** True if the operating system draws the window's title and buttons. */
  hasSystemFrame?: boolean
  /** True if the window is only a strip with the small version of the player. */
  isMinimal?: boolean
  children?: ReactNode
}

/** Contains everything that a window shows, and lets its screens close the window or prevent that. */
export function TitleBar({ hasSystemFrame = true, isMinimal = false, children }: TitleBarProps) {
  const { toggleTheme } = use(ScreenServicesContext)
  const [frame] = useState(() => new PageWindowFrame(toggleTheme))
  useEffect(frame.follow, [])
  const onClickCapture = useOwnClicks()
  return (
    <TitleBarContext value={frame}>
      <WindowColumn onClickCapture={onClickCapture}>
        {!hasSystemFrame && <TitleBarStrip isMinimal={isMinimal} />}
        {children}
      </WindowColumn>
    </TitleBarContext>
  )
}

/** A title bar for windows to which the operating system gives none. Only the component gallery shows it so far. */
const TitleBarStrip = observer(({ isMinimal }: { isMinimal: boolean }) => {
  const frame = use(TitleBarContext)
  const height = isMinimal ? 20 : 32
  const opacity = frame.focused ? undefined : 0.3
  return (
    <Strip style={{ height }}>
      {/*
        This variable holds the height of the title bar. Dialogs and panels are at the end of the page, and use it to begin below the title
        bar.
      */}
      <Global styles={{ ':root': { '--title-bar-height': `${height}px` } }} />
      {import.meta.env.DEV && (
        <>
          <WindowButton onClick={frame.handleOpenDevTools}>dev</WindowButton>
          <WindowButton onClick={frame.handleThemeToggle}>theme</WindowButton>
        </>
      )}
      <DragRegion />
      <WindowButton id="minimizeWindowButton" aria-label={translate(messages.minimize)} style={{ opacity }} onClick={frame.handleMinimize}>
        _
      </WindowButton>
      <WindowButton
        id="maximizeWindowButton"
        aria-label={translate(messages.maximize)}
        style={{ opacity }}
        onClick={isMinimal ? undefined : frame.handleMaximizeRestore}
      >
        <Icon size={10} color="grey11">
          <path d="M4 4h40v40H4z" fill="none" stroke="currentColor" strokeWidth="6" />
        </Icon>
      </WindowButton>
      <WindowButton id="closeWindowButton" aria-label={translate(messages.close)} style={{ opacity }} closes onClick={frame.handleClose}>
        <CloseIcon size={12} color="grey11" />
      </WindowButton>
    </Strip>
  )
})

const WindowColumn = kitElement('div')({ display: 'flex', flexDirection: 'column', height: '100vh', color: colorPalette.grey11 })

const Strip = kitElement('div')({ display: 'flex', flexShrink: 0, width: '100%' })

/** The part of the title bar by which the member moves the window. */
const DragRegion = kitElement('div')({
  flex: 1,
  marginTop: 6,
  userSelect: 'none',
  WebkitAppRegion: 'drag',
})

const WindowButton = kitElement(UnstyledButton)<{ closes?: boolean }>(focusVisibleRing, ({ closes }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  minWidth: 32,
  height: '100%',
  background: 'transparent',
  color: 'inherit',
  fontFamily,
  fontSize: '1.2rem',
  opacity: 0.6,
  '&:hover': { opacity: 1, background: closes ? colorPalette.red : colorPalette.grey6 },
}))
