import { useEffect, useState } from 'react'

/** In milliseconds. */
const shownFor = 3000

/** Puts a text on the clipboard, and says so for three seconds. Each copy begins the time anew. */
export function useCopied(text: string): { isCopied: boolean; copy: () => Promise<void> } {
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), shownFor)
    return () => clearTimeout(timer)
  }, [copies])
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopies((count) => count + 1),
      (error) => console.error("The system doesn't give its clipboard:", error),
    )
  return { isCopied: copies > 0, copy }
}
