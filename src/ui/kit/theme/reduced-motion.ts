import { useSyncExternalStore } from 'react'

/**
 * True if the member has set the operating system to reduced motion. Styles needn't check this: the theme provider shortens their
 * animations.
 */
export const useReducedMotion = () => useSyncExternalStore(subscribe, isReduced)

let asked: MediaQueryList | undefined
/**
 * Asks the browser whether the member prefers reduced motion. It's created at its first use, as Node processes load the files of windows
 * too, and have no `matchMedia`.
 */
const condition = () => (asked ??= matchMedia('(prefers-reduced-motion: reduce)'))
const isReduced = () => condition().matches

function subscribe(changed: () => void) {
  condition().addEventListener('change', changed)
  return () => condition().removeEventListener('change', changed)
}
