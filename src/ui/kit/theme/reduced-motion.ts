import { useSyncExternalStore } from 'react'

/** Whether the reader asked the system for less motion. Style rules needn't ask: the theme provider cuts their animations. */
export const useReducedMotion = () => useSyncExternalStore(subscribe, isReduced)

const condition = matchMedia('(prefers-reduced-motion: reduce)')
const isReduced = () => condition.matches

function subscribe(changed: () => void) {
  condition.addEventListener('change', changed)
  return () => condition.removeEventListener('change', changed)
}
