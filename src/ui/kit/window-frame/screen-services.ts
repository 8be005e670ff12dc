import { createContext } from 'react'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { routeHistory } from './route-history'

/** Services of the window that its screens and their frame need. */
export interface ScreenServices {
  logger(tag: string): Pick<TaggedLogger, 'logWithIndexing' | 'logWithoutIndexing'>
  trackPageView(screen: string): void
  trackClick(name: string): void
  /** Calls the listener at each change of the location. Returns a function that removes the listener. */
  onNavigation(listener: () => void): () => void
  /** Opens the previous screen, or the fallback if there's none. */
  goBack(fallback: string): void
  /** Switches the window from dark to light or back. No screen offers this so far, only the title bar in the gallery. */
  toggleTheme(): void
}

/**
 * The window's services, provided by its first component. By default nothing is logged or counted, but React still writes errors to the
 * console.
 */
export const ScreenServicesContext = createContext<ScreenServices>({
  logger: () => ({ logWithIndexing() {}, logWithoutIndexing() {} }),
  trackPageView() {},
  trackClick() {},
  onNavigation: routeHistory.listen,
  goBack: routeHistory.push,
  toggleTheme() {},
})
