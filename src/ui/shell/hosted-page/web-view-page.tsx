import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { WebOnlineService } from '../../../api/web-online'
import { logger } from '../../../core/logging/tagged-logger'
import { given, one } from '../../../core/services'
import { kitElement } from '../../kit/kit-element'
import { Loader } from '../../kit/spinner'
import { type RouteLocation, routeHistory } from '../../kit/window-frame/route-history'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { useService, useViewModel } from '../use-view-model'
import type { EmbeddedPage } from './embedded-pages'
import { hostedPagePlace } from './hosted-page'
import { WebViewService } from './web-view-service'
import { WebViewVm } from './web-view-vm'

const viewModel = one(WebViewVm, [WebViewService, WebOnlineService, given(routeHistory), logger('WebViewVm')])

/** The place of the web application's page, for as long as that is to be seen. Until it's drawn, it shows that something comes. */
export const WebViewPage = observer(({ page }: { page: EmbeddedPage }) => {
  const query = queryIn(use(RouteHistoryContext).location)
  const { isVisible } = useService(WebViewService)
  const [visit] = useViewModel(viewModel, page, query)
  // biome-ignore lint/correctness/useExhaustiveDependencies: links within a page tell it themselves.
  useEffect(() => visit.pageChange(page, query), [page, visit])
  return <Place>{!isVisible && <Loader />}</Place>
})

/** What lies below a page in the route goes to it as one parameter. Its value is escaped once more, for the page's own router. */
export function queryIn({ pathname, search }: Pick<RouteLocation, 'pathname' | 'search'>): string {
  const below = pathname.split('/').slice(3).join('/')
  return below ? `${new URLSearchParams({ subPage: encodeURIComponent(below + search) })}` : search
}

const Place = kitElement('div')(hostedPagePlace, { flex: 1, display: 'grid', placeItems: 'center' })
