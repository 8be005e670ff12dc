import { use, useEffect, useState } from 'react'
import { ScreenServicesContext } from './window-frame/screen-services'

/** Milliseconds for which `isCopied` stays true after a text was copied. */
const shownFor = 3000

/** Copies a text to the clipboard. `isCopied` is true for three seconds after the latest copy. */
export function useCopied(text: string): { isCopied: boolean; copy: () => Promise<void> } {
  const { logger } = use(ScreenServicesContext)
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), shownFor)
    return () => clearTimeout(timer)
  }, [copies])
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopies((count) => count + 1),
      (error) => logger('useCopied').logWithIndexing("The system doesn't give its clipboard:", error),
    )
  return { isCopied: copies > 0, copy }
}
