import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isEscapeClaimed, isEscapePress } from '../escape'
import { openPopupTrigger } from './open-popup'

/** Marks the outermost element of each shown dialog. */
export const modalMarker = 'data-mosswhorl-modal'

/** What all dialogs must agree on for one press, or it would close several things. Goes away with the event. */
const presses = new WeakMap<KeyboardEvent, { popupTrigger?: Element; topmost?: Element }>()

interface ModalEscape {
  /** The dialog's outermost element. */
  root: RefObject<HTMLElement | null>
  /** Of the presses that something in the dialog has claimed. */
  token: symbol
  isStatic: boolean
  hide?: () => void
}

/** Closes the topmost dialog on Escape, unless something in it closes itself on the same press. */
export function useModalEscape({ root, token, isStatic, hide }: ModalEscape) {
  const decide = useEffectEvent((press: KeyboardEvent): Element | undefined => {
    const record = presses.get(press)
    // Without a record, this very press opened the dialog.
    if (!record || !isEscapePress(press)) return
    record.topmost ??= [...document.querySelectorAll(`[${modalMarker}]`)].at(-1)
    if (record.topmost !== root.current || isEscapeClaimed(press, token)) return
    if (record.popupTrigger && root.current?.contains(record.popupTrigger)) return record.popupTrigger
    if (isStatic) return
    press.preventDefault()
    hide?.()
  })

  /** The popup has had its turn. */
  const hideIfStillOpen = useEffectEvent((press: KeyboardEvent, popupTrigger: Element) => {
    const isOpen = popupTrigger.isConnected && popupTrigger.getAttribute('aria-expanded') === 'true'
    if (isOpen && !isStatic && presses.get(press)?.topmost === root.current) hide?.()
  })

  useEffect(() => {
    let turn = 0
    const remember = (press: KeyboardEvent) => {
      // Now, as the popup may close before the dialog hears of the press.
      if (press.key === 'Escape' && !presses.has(press)) presses.set(press, { popupTrigger: openPopupTrigger(document.activeElement) })
    }
    const close = (press: KeyboardEvent) => {
      const popupTrigger = decide(press)
      if (popupTrigger) turn = window.setTimeout(() => hideIfStillOpen(press, popupTrigger))
    }
    document.addEventListener('keydown', remember, { capture: true })
    document.addEventListener('keydown', close)
    return () => {
      document.removeEventListener('keydown', remember, { capture: true })
      document.removeEventListener('keydown', close)
      clearTimeout(turn)
    }
  }, [])
}
