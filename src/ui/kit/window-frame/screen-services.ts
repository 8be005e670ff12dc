import { createContext } from 'react'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { routeHistory } from './route-history'

/** What a window offers to its screens, such as the log, usage statistics and navigation. */
export interface ScreenServices {
  logger(tag: string): Pick<TaggedLogger, 'logWithIndexing' | 'logWithoutIndexing'>
  trackPageView(screen: string): void
  trackClick(name: string): void
  /** Calls the listener whenever the window goes to another screen or address. Returns a function that removes the listener. */
  onNavigation(listener: () => void): () => void
  /** Opens the previous screen, or the one at the path `fallback` if there's none. */
  goBack(fallback: string): void
  /** Switches the window from dark to light or back. No screen offers this so far, only the title bar in the component gallery. */
  toggleTheme(): void
}

/**
 * Gives all components of a window access to its log, usage statistics and navigation. By default nothing is logged or counted, but React
 * still writes errors to the console.
 */
export const ScreenServicesContext = createContext<ScreenServices>({
  logger: () => ({ logWithIndexing() {}, logWithoutIndexing() {} }),
  trackPageView() {},
  trackClick() {},
  onNavigation: routeHistory.listen,
  goBack: routeHistory.push,
  toggleTheme() {},
})
