import { animate } from 'motion/react'
import { useEffect, useRef, useState } from 'react'
import { useReducedMotion } from '../theme/reduced-motion'

export interface Spring {
  mass: number
  stiffness: number
  damping: number
}

/** Settings of the spring-like animation with which content appears and disappears. */
export const transitionSpring: Spring = { mass: 1, stiffness: 500, damping: 40 }

/** A number that moves to `target` as if on a spring. If the member prefers reduced motion, it jumps there. */
export function useSpringValue(target: number, spring: Spring): number {
  const [value, setValue] = useState(target)
  const latest = useRef(value)
  const isReduced = useReducedMotion()
  const { mass, stiffness, damping } = spring
  useEffect(() => {
    const onUpdate = (now: number) => setValue((latest.current = now))
    if (isReduced || latest.current === target) return onUpdate(target)
    const animation = animate(latest.current, target, { type: 'spring', mass, stiffness, damping, onUpdate })
    return () => animation.stop()
  }, [target, mass, stiffness, damping, isReduced])
  return value
}
