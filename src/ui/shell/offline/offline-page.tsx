import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { WebOnlineService } from '../../../api/web-online'
import { translate } from '../../../members/locale/catalog'
import { ISyncService } from '../../../members/sync-requests'
import { EmptyStatePanel } from '../../kit/feedback/empty-state-panel'
import { NoSignalIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import type { EmbeddedPage } from '../hosted-page/embedded-pages'
import { WebViewService } from '../hosted-page/web-view-service'
import { messages } from '../online/messages'
import { useService } from '../use-view-model'

/** Stands in for a page of the web application while that can't be reached, and gives way to it as soon as it can. */
export const OfflinePage = observer(({ page }: { page: EmbeddedPage }) => {
  const { isOnline } = useService(WebOnlineService)
  const webView = useService(WebViewService)
  const syncService = useService(ISyncService)
  const route = use(RouteHistoryContext)
  useEffect(() => void webView.invalidate(), [webView])
  useEffect(() => {
    if (!isOnline) return
    void syncService.syncFull()
    const { pathname, search } = route.location
    const below = pathname
      .split('/')
      .slice(3)
      .map((piece) => `/${piece}`)
    route.replace(`/webview/${page}${below.join('')}${search}`)
  }, [isOnline, page, route, syncService])
  return (
    <Middle>
      <EmptyStatePanel icon={NoSignalIcon} headline={translate(messages.noService)} text={translate(messages.noServiceText)} />
    </Middle>
  )
})

const Middle = kitElement('div')({ flex: 1, display: 'grid', placeItems: 'center' })
