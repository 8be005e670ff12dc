import { createContext } from 'react'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'

/** What the frame of a window's screens needs of the window. */
export interface ScreenServices {
  logger(tag: string): Pick<TaggedLogger, 'logWithIndexing' | 'logWithoutIndexing'>
  trackPageView(screen: string): void
  /** Calls back at each change of the location. Answers a function that ends this. */
  onNavigation(listener: () => void): () => void
  goBack(fallback: string): void
}

/** Each window's first component fills this. Without it, the browser's own means serve; React writes failures to the console anyway. */
export const ScreenServicesContext = createContext<ScreenServices>({
  logger: () => ({ logWithIndexing() {}, logWithoutIndexing() {} }),
  trackPageView() {},
  onNavigation(listener) {
    window.addEventListener('popstate', listener)
    return () => window.removeEventListener('popstate', listener)
  },
  goBack: () => history.back(),
})
