import { type PointerEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

/** Milliseconds that a tooltip stays open after the mouse has left the element that opened it, so that the mouse can reach the tooltip. */
const closingDelay = 150

interface Conditions {
  toggle: HTMLElement | null
  bubble: HTMLElement | null
  isDisabled: boolean
  isTouchDisabled: boolean
  isToggleInteractive: boolean
}

/**
 * Tells whether a tooltip is open, and returns event handlers for its bubble and for the element that opens it, the toggle. "hoverable"
 * means opened by a mouse, which may move into the bubble; "visible" means opened by the keyboard, a finger or a pen.
 */
export function useTooltipVisibility({ toggle, bubble, isDisabled, isTouchDisabled, isToggleInteractive }: Conditions) {
  const [visibility, setVisibility] = useState<'hidden' | 'visible' | 'hoverable'>('hidden')
  const isOpen = visibility !== 'hidden' && !isDisabled

  const closing = useRef<number>(undefined)
  const press = useRef<{ pointerId: number; isDown: boolean; isTouch: boolean }>(undefined)
  /** True if the next focus of the tooltip's toggle comes from a touch or from code, and so must not open the tooltip. */
  const ignoresFocus = useRef(false)

  const stopClosing = () => {
    clearTimeout(closing.current)
    const wasClosing = closing.current !== undefined
    closing.current = undefined
    return wasClosing
  }
  const hide = () => {
    stopClosing()
    setVisibility('hidden')
  }
  const hideLater = () => {
    stopClosing()
    closing.current = window.setTimeout(hide, closingDelay)
  }
  const openForFocusedToggle = () => {
    const wasClosing = stopClosing()
    setVisibility((now) => (now === 'hoverable' && !wasClosing ? now : 'visible'))
  }
  const hover = () => {
    stopClosing()
    setVisibility('hoverable')
  }
  useEffect(() => () => clearTimeout(closing.current), [])

  const touch = useEffectEvent((event: TouchEvent) => {
    if (press.current) press.current.isTouch = true
    const isHeard = !isTouchDisabled && !isDisabled
    if (isHeard) {
      stopClosing()
      setVisibility((now) => (now === 'hidden' ? 'visible' : 'hidden'))
    }
    // After a touch, browsers also send mouse events, which press buttons and move the focus. They are needed only if the element that
    // opens the tooltip is a control.
    if (isHeard && !isToggleInteractive) event.preventDefault()
    else ignoresFocus.current = true
  })
  useEffect(() => {
    if (!toggle) return
    // A listener of the browser itself, as React's own can't cancel a touch.
    const listener = (event: TouchEvent) => touch(event)
    toggle.addEventListener('touchstart', listener, { passive: false })
    return () => toggle.removeEventListener('touchstart', listener)
  }, [toggle])

  const dismiss = useEffectEvent(hide)
  useEffect(() => {
    if (!isOpen || !toggle) return
    const { top, left } = toggle.getBoundingClientRect()
    const listening = new AbortController()
    const options = { capture: true, passive: true, signal: listening.signal }
    const touchElsewhere = ({ target }: TouchEvent) => {
      if (![toggle, bubble].some((element) => element?.contains(target as Node))) dismiss()
    }
    const scroll = () => {
      const now = toggle.getBoundingClientRect()
      if (now.top !== top || now.left !== left) dismiss()
    }
    document.addEventListener('touchstart', touchElsewhere, options)
    window.addEventListener('scroll', scroll, options)
    return () => listening.abort()
  }, [isOpen, toggle, bubble])

  const openAgain = useEffectEvent(() => {
    if (toggle?.contains(document.activeElement)) openForFocusedToggle()
  })
  useLayoutEffect(() => {
    if (!isDisabled) return
    dismiss()
    return openAgain
  }, [isDisabled])

  // When the tooltip closes, the focus moves from its bubble to the element that opened it, as a hidden bubble can't keep the focus.
  const returnFocus = useEffectEvent(() => {
    const focused = document.activeElement
    if (!toggle || !(focused instanceof HTMLElement) || !bubble?.contains(focused)) return
    ignoresFocus.current = true
    const candidates = toggle.tabIndex >= 0 ? [toggle] : toggle.querySelectorAll<HTMLElement>(focusable)
    for (const candidate of candidates) {
      candidate.focus({ preventScroll: true })
      if (document.activeElement === candidate) break
    }
    if (document.activeElement === focused) focused.blur()
    const listenAgain = () => (ignoresFocus.current = false)
    if (document.hasFocus()) listenAgain()
    // The focus that goes back to the opening element must not open the tooltip again. In a background window, its event comes only when
    // the member returns to the window, so it's ignored until then.
    else window.addEventListener('focus', () => setTimeout(listenAgain), { once: true })
  })
  useLayoutEffect(() => {
    if (!isOpen) returnFocus()
  }, [isOpen])

  const isPressed = ({ pointerId }: PointerEvent) => press.current?.pointerId === pointerId
  return {
    isOpen,
    isHoverable: isOpen && visibility === 'hoverable',
    hide,
    toggleHandlers: {
      onFocus: () => {
        if (!ignoresFocus.current) openForFocusedToggle()
        ignoresFocus.current = false
      },
      onBlur: () => {
        ignoresFocus.current = false
        if (visibility !== 'hoverable') hide()
      },
      onPointerEnter: (event: PointerEvent) => {
        if (isHovering(event)) hover()
      },
      onPointerLeave: (event: PointerEvent) => {
        if (event.pointerType === 'touch' || (isPressed(event) && press.current?.isTouch)) return
        if (isHovering(event) && visibility === 'hoverable') hideLater()
        else hide()
      },
      onPointerDownCapture: ({ pointerId }: PointerEvent) => {
        press.current = { pointerId, isDown: true, isTouch: false }
      },
      onPointerUpCapture: (event: PointerEvent) => {
        if (!press.current?.isDown || !isPressed(event)) return
        press.current.isDown = false
        if (event.pointerType === 'pen' && !press.current.isTouch) openForFocusedToggle()
      },
      onPointerCancel: () => {
        press.current = undefined
        ignoresFocus.current = false
      },
    },
    bubbleHandlers: {
      onPointerEnter: (event: PointerEvent) => {
        if (isHovering(event)) stopClosing()
      },
      onPointerLeave: (event: PointerEvent) => {
        if (isHovering(event)) hideLater()
      },
    },
  }
}

const focusable = 'a[href], button, input, select, textarea, [tabindex]'

const isHovering = ({ pointerType }: PointerEvent) => pointerType !== 'touch' && pointerType !== 'pen'
