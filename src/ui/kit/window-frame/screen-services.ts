import { createContext } from 'react'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { routeHistory } from './route-history'

/** What the screens and their frame need of the window. */
export interface ScreenServices {
  logger(tag: string): Pick<TaggedLogger, 'logWithIndexing' | 'logWithoutIndexing'>
  trackPageView(screen: string): void
  trackClick(name: string): void
  /** Calls back at each change of the location. Answers a function that ends this. */
  onNavigation(listener: () => void): () => void
  /** To the screen before, or to the fallback when there's none. */
  goBack(fallback: string): void
  /** From dark to light, or back. */
  toggleTheme(): void
}

/** Each window's first component fills this. Without it nothing is logged or counted; React writes failures to the console anyway. */
export const ScreenServicesContext = createContext<ScreenServices>({
  logger: () => ({ logWithIndexing() {}, logWithoutIndexing() {} }),
  trackPageView() {},
  trackClick() {},
  onNavigation: routeHistory.listen,
  goBack: routeHistory.push,
  toggleTheme() {},
})
