import { useSyncExternalStore } from 'react'

/** Whether the reader asked the system for less motion. Style rules needn't ask: the theme provider cuts their animations. */
export const useReducedMotion = () => useSyncExternalStore(subscribe, isReduced)

let asked: MediaQueryList | undefined
/** Not asked for before somebody looks: Node processes load the files of windows too, and have no media. */
const condition = () => (asked ??= matchMedia('(prefers-reduced-motion: reduce)'))
const isReduced = () => condition().matches

function subscribe(changed: () => void) {
  condition().addEventListener('change', changed)
  return () => condition().removeEventListener('change', changed)
}
