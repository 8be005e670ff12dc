import { usePresence } from 'motion/react'
import { useEffect } from 'react'

/**
 * True while `AnimatePresence` of the library Motion is removing the component. The removal takes the given time, in which styles can
 * animate the exit.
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
