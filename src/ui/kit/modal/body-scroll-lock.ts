import { useEffect } from 'react'

let locks = 0
let overflow = ''

/** Keeps the page under a dialog from scrolling. When the last of several dialogs closes, the page can scroll as before. */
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
