import { type ReactNode, useState } from 'react'
import { RouteHistory } from '../window-frame/route-history'
import { NavigationStore, noHostedPage } from './navigation-store'
import { SidePanel } from './side-panel'
import { SidePanelContext } from './side-panel-context'

/** For scenes and tests: a side panel without a hosted page. */
export const WithStore = ({ open, children }: { open?: (store: NavigationStore) => void; children?: ReactNode }) => {
  const [store] = useState(() => {
    const created = new NavigationStore(new RouteHistory('/devices'), noHostedPage, noHostedPage)
    open?.(created)
    return created
  })
  return (
    <SidePanelContext value={store}>
      {children}
      <SidePanel />
    </SidePanelContext>
  )
}
