import type { CSSObject } from '@emotion/react'
import { autorun } from 'mobx'
import { observer } from 'mobx-react-lite'
import { use, useEffect, useRef } from 'react'
import { hostedFrameName } from '../../../core/hosted-page'
import { translate } from '../../../members/locale/catalog'
import { kitElement } from '../../kit/kit-element'
import { coverage } from '../../kit/layers/open-layers'
import { colorPalette } from '../../kit/tokens'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { messages } from '../navigation/messages'
import { useService } from '../use-view-model'
import type { EmbeddedPage } from './embedded-pages'
import { WebViewService } from './web-view-service'

const place = '--hosted-page'

/** Style for the element that the hosted page covers. The page's frame is positioned by this anchor. */
export const hostedPagePlace: CSSObject = { anchorName: place }

const texts: Record<EmbeddedPage, string | undefined> = {
  career: messages.career,
  calendar: messages.calendar,
  plans: messages.trainingPlans,
  workouts: messages.aiWorkouts,
  'browse-workouts': messages.browseWorkouts,
  pedalpick: messages.pedalpick,
  'group-workouts': messages.groupWorkouts,
  account: messages.account,
  'getting-started': messages.gettingStarted,
  'post-workout': messages.survey,
  blank: undefined,
}

/** Name of the page as in the navigation. Call it in observers, since it depends on the language. */
export function nameOf(page: EmbeddedPage): string {
  const text = texts[page]
  return text ? translate(text) : 'GlimmerFenn'
}

/**
 * Frame with the web application's page. It's rendered once in the window, outside of all screens, because an iframe reloads when it's
 * moved or removed. A style sheet positions it over the current screen. When it isn't needed it's only hidden, which keeps its scroll
 * position.
 */
export const HostedPage = observer(() => {
  const webView = useService(WebViewService)
  const isShown = use(RouteHistoryContext).location.pathname.startsWith('/webview/') && webView.isVisible
  const frame = useRef<HTMLIFrameElement>(null)
  useEffect(() => void webView.init(), [webView])
  // Sets `inert` immediately instead of at the next render, because a closing dialog returns the focus at once.
  useEffect(() => autorun(() => frame.current && (frame.current.inert = coverage.isCovered)), [])
  // Removes the focus from the hidden page. Otherwise it would still receive keys, such as the space bar that starts a ride.
  useEffect(() => void (isShown || frame.current?.blur()), [isShown])
  return (
    <Frame
      ref={frame}
      name={hostedFrameName}
      aria-label={nameOf(webView.page)}
      // Doesn't allow the page to navigate the window itself. Payments open popups, which aren't sandboxed.
      sandbox="allow-downloads allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-same-origin allow-scripts"
      allow="clipboard-write; fullscreen; payment"
      style={{ visibility: isShown ? 'visible' : 'hidden' }}
    />
  )
})

/** Keeps about the same size while no screen shows the page, so that the page needn't compute its layout twice. */
const Frame = kitElement('iframe')({
  position: 'fixed',
  positionAnchor: place,
  top: 'anchor(top, var(--title-bar-height, 0px))',
  left: 'anchor(left, 190px)',
  width: 'anchor-size(width, calc(100vw - 190px))',
  height: 'anchor-size(height, 100vh)',
  border: 0,
  background: colorPalette.grey2,
})
