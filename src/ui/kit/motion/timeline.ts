import { useEffect, useState } from 'react'
import { useReducedMotion } from '../theme/reduced-motion'

/**
 * Which of these moments have passed, each in milliseconds since the component appeared. It begins with none of them, or with all
 * where the reader wants less motion.
 */
export function useTimeline<const Moments extends readonly number[]>(moments: Moments): { [Index in keyof Moments]: boolean } {
  const [passed, setPassed] = useState(-1)
  const isReduced = useReducedMotion()
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs once, whatever happens to the component.
  useEffect(() => {
    const timers = moments.map((moment) => setTimeout(() => setPassed((last) => Math.max(last, moment)), moment))
    return () => timers.forEach(clearTimeout)
  }, [])
  return moments.map((moment) => isReduced || passed >= moment) as { [Index in keyof Moments]: boolean }
}
