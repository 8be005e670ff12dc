import { useEffect } from 'react'

let locks = 0
let overflow = ''

/** The page under a dialog doesn't scroll. The last of several dialogs gives the page back its own setting. */
export function useBodyScrollLock() {
  useEffect(() => {
    const { style } = document.body
    if (locks++ === 0) {
      overflow = style.overflow
      style.overflow = 'hidden'
    }
    return () => {
      if (--locks === 0) style.overflow = overflow
    }
  }, [])
}
