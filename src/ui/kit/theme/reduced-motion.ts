import { useSyncExternalStore } from 'react'

/** True if the member has asked the system for reduced motion. Styles needn't check this: the theme provider shortens their animations. */
export const useReducedMotion = () => useSyncExternalStore(subscribe, isReduced)

let asked: MediaQueryList | undefined
/** The media query, created at its first use. Node processes load the files of windows too, and have no `matchMedia`. */
const condition = () => (asked ??= matchMedia('(prefers-reduced-motion: reduce)'))
const isReduced = () => condition().matches

function subscribe(changed: () => void) {
  condition().addEventListener('change', changed)
  return () => condition().removeEventListener('change', changed)
}
