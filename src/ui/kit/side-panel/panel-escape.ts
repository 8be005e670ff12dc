import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isEscapePress } from '../escape'
import { layerSelector } from '../layers'

/** What may lie over an open panel, and has its own focus and its own Escape. */
export const overlaySelector = [layerSelector, '#modalPoser', '[role="tooltip"]', '[aria-modal="true"]'].join()

/** Calls back for an Escape that is meant for the panel. */
export function usePanelEscape(dialog: RefObject<HTMLElement | null>, close: () => void) {
  const isMeantForPanel = useEffectEvent((press: KeyboardEvent, hadOverlay: boolean) => {
    const focused = document.activeElement
    const isInPanel = !focused || focused === document.body || dialog.current?.contains(focused)
    return isEscapePress(press) && !press.defaultPrevented && !hadOverlay && isInPanel
  })
  const onEscape = useEffectEvent(close)
  useEffect(() => {
    let hadOverlay = false
    // First of all, as some layers have closed by the time when the press arrives here.
    const look = (press: KeyboardEvent) => {
      if (press.key === 'Escape') hadOverlay = hasOpenOverlay(dialog.current)
    }
    const decide = (press: KeyboardEvent) => {
      if (isMeantForPanel(press, hadOverlay)) onEscape()
    }
    window.addEventListener('keydown', look, { capture: true })
    document.addEventListener('keydown', decide)
    return () => {
      window.removeEventListener('keydown', look, { capture: true })
      document.removeEventListener('keydown', decide)
    }
  }, [dialog])
}

const hasOpenOverlay = (dialog: HTMLElement | null) =>
  [...document.querySelectorAll(overlaySelector)].some(
    (element) => element !== dialog && element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden',
  )
