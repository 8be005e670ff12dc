import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { WebOnlineService } from '../../../api/web-online'
import { TaggedLoggerFactory } from '../../../core/logging/tagged-logger'
import { fill, newContainer, ready } from '../../../core/services'
import { renderScene } from '../../kit/gallery/render-scene'
import { RouteHistory } from '../../kit/window-frame/route-history'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { ServicesContext } from '../use-view-model'
import { HostedPage } from './hosted-page'
import { WebViewPage } from './web-view-page'
import { WebViewService } from './web-view-service'

test('Until the page has loaded, members see a loading indicator', async () => {
  const none = async () => {}
  const webView = observable({
    isVisible: false,
    init: none,
    attachWebView: none,
    detachWebView: none,
    changePage: none,
    shows: () => true,
  })
  const services = newContainer()
  fill(services, [
    ready(webView as unknown as WebViewService, WebViewService),
    ready({ isOnline: true, init() {} } as WebOnlineService, WebOnlineService),
    ready({ makeTaggedLogger: () => console } as unknown as TaggedLoggerFactory, TaggedLoggerFactory),
  ])
  const screen = await renderScene(() => (
    <RouteHistoryContext value={new RouteHistory('/webview/career')}>
      <ServicesContext value={services}>
        <div style={{ display: 'flex', height: 400 }}>
          <WebViewPage page="career" />
        </div>
        <HostedPage />
      </ServicesContext>
    </RouteHistoryContext>
  ))
  const spinner = screen.getByRole('status')
  const { x, y, width, height } = spinner.element().getBoundingClientRect()
  const shown = () => document.elementFromPoint(x + width / 2, y + height / 2)
  expect(spinner.element().contains(shown())).toBe(true)
  runInAction(() => (webView.isVisible = true))
  await expect.poll(() => shown()?.localName).toBe('iframe')
})
