import { usePresence } from 'motion/react'
import { useEffect } from 'react'

/**
 * True while Motion's `AnimatePresence` is removing the component, which takes this many milliseconds. Styles can animate its exit then.
 */
export function useLeaving(milliseconds: number): boolean {
  const [isPresent, remove] = usePresence()
  useEffect(() => {
    if (isPresent) return
    const timer = setTimeout(remove, milliseconds)
    return () => clearTimeout(timer)
  }, [isPresent, remove, milliseconds])
  return !isPresent
}
