import { useEffect, useState } from 'react'
import { useReducedMotion } from '../theme/reduced-motion'

/**
 * Tells for each of the given moments, in milliseconds since the component appeared, whether it has passed. If the member prefers reduced
 * motion, all have passed from the start.
 */
export function useTimeline<const Moments extends readonly number[]>(moments: Moments): { [Index in keyof Moments]: boolean } {
  const [passed, setPassed] = useState(-1)
  const isReduced = useReducedMotion()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the timers start once, when the component appears.
  useEffect(() => {
    const timers = moments.map((moment) => setTimeout(() => setPassed((last) => Math.max(last, moment)), moment))
    return () => timers.forEach(clearTimeout)
  }, [])
  return moments.map((moment) => isReduced || passed >= moment) as { [Index in keyof Moments]: boolean }
}
