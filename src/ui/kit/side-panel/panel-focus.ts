import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { overlaySelector } from './panel-escape'

type Elements = RefObject<HTMLElement | null>

const withoutScrolling = { preventScroll: true }

/** Moves the focus into the panel, and in the end back to what opened it. */
export function usePanelFocus(dialog: Elements, trap: Elements, isLeaving: boolean) {
  // Content may take the focus while it appears, so this is asked before.
  const [focusBefore] = useState(() => document.activeElement)
  const opener = useRef(focusBefore)

  useLayoutEffect(() => {
    const focused = document.activeElement
    if (isLeaving || dialog.current?.contains(focused) || focused?.closest(overlaySelector)) return
    opener.current = focused
    trap.current?.focus(withoutScrolling)
  }, [isLeaving, dialog, trap])

  useLayoutEffect(
    () => () =>
      queueMicrotask(() => {
        if (!hasFocusedElement() && opener.current instanceof HTMLElement) opener.current.focus(withoutScrolling)
      }),
    [],
  )
}

/** To be called when a column goes, which may have had the focus. */
export const keepFocus = (trap: HTMLElement | null) =>
  queueMicrotask(() => {
    if (!hasFocusedElement()) trap?.focus(withoutScrolling)
  })

/** Whether the panel holds the focus when it is there. What lies over the panel, or outside of the application, keeps its own. */
export const isHeld = (dialog: HTMLElement | null, focused: HTMLElement) =>
  dialog?.contains(focused) || (focused.closest('#root') !== null && !focused.closest(overlaySelector))

const hasFocusedElement = () => document.activeElement !== null && document.activeElement !== document.body
