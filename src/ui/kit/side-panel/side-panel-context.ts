import { createContext, use } from 'react'
import type { NavigationStore } from './navigation-store'

/** Provides the object that opens and closes side panels. Undefined outside of the main window, as other windows have no side panel. */
export const SidePanelContext = createContext<NavigationStore | undefined>(undefined)

export function useSidePanelService(): NavigationStore {
  const service = use(SidePanelContext)
  if (!service) throw new Error('Only the main window has a side panel. Put a SidePanelContext around this component')
  return service
}
