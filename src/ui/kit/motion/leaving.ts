import { usePresence } from 'motion/react'
import { useEffect } from 'react'

/** Whether Motion's `AnimatePresence` around the caller is removing it, which then takes this long. Style rules can show it leaving. */
export function useLeaving(milliseconds: number): boolean {
  const [isPresent, remove] = usePresence()
  useEffect(() => {
    if (isPresent) return
    const timer = setTimeout(remove, milliseconds)
    return () => clearTimeout(timer)
  }, [isPresent, remove, milliseconds])
  return !isPresent
}
