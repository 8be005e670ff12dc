import { type RefObject, useLayoutEffect, useRef } from 'react'
import { overlaySelector } from './panel-escape'

type Elements = RefObject<HTMLElement | null>

const withoutScrolling = { preventScroll: true }

/** Moves the focus into the panel, and in the end back to what opened it. */
export function usePanelFocus(dialog: Elements, trap: Elements, isLeaving: boolean) {
  // Asked while drawing: afterwards, content or the trap may have taken the focus.
  const focusBefore = document.activeElement
  const opener = useRef<Element>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: only what had the focus when the panel appeared counts.
  useLayoutEffect(() => {
    if (isLeaving) return
    const [panel, focused] = [dialog.current, document.activeElement]
    if (!panel?.contains(focusBefore)) opener.current = focusBefore
    if (!panel?.contains(focused) && !focused?.closest(overlaySelector)) trap.current?.focus(withoutScrolling)
  }, [isLeaving])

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
