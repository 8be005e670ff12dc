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

/** For the element over which the page lies. */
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

/** As the navigation calls it. For observers. */
export function nameOf(page: EmbeddedPage): string {
  const text = texts[page]
  return text ? translate(text) : 'GlimmerFenn'
}

/**
 * The frame of the web application's page. It stands in the window once, beside all screens: moved or removed, it would have to load
 * anew. So it comes to its place by the style sheet, and is only hidden, which keeps where the page was scrolled to.
 */
export const HostedPage = observer(() => {
  const webView = useService(WebViewService)
  const isShown = use(RouteHistoryContext).location.pathname.startsWith('/webview/') && webView.isVisible
  const frame = useRef<HTMLIFrameElement>(null)
  useEffect(() => void webView.init(), [webView])
  // At once, and not with the next drawing: what closes gives the focus back.
  useEffect(() => autorun(() => frame.current && (frame.current.inert = coverage.isCovered)), [])
  // Hidden, it would go on taking the keys: after "Load Workout", the space bar that starts the ride.
  useEffect(() => void (isShown || frame.current?.blur()), [isShown])
  return (
    <Frame
      ref={frame}
      name={hostedFrameName}
      aria-label={nameOf(webView.page)}
      // Without a way to the window's own page. Payments open windows that are ordinary pages.
      sandbox="allow-downloads allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-same-origin allow-scripts"
      allow="clipboard-write; fullscreen; payment"
      style={{ visibility: isShown ? 'visible' : 'hidden' }}
    />
  )
})

/** Where its place is missing it keeps about the same size, so that the page needn't be laid out twice. */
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
