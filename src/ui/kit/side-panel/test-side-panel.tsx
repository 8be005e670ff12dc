import { type ReactNode, useState } from 'react'
import { NavigationStore } from './navigation-store'
import { SidePanel } from './side-panel'
import { SidePanelContext } from './side-panel-context'

/** A side panel with a `NavigationStore` of its own, for the component gallery and tests. */
export const WithStore = ({ open, children }: { open?: (store: NavigationStore) => void; children?: ReactNode }) => {
  const [store] = useState(() => {
    const created = new NavigationStore()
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
