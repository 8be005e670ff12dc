import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { throttled } from '../../core/throttle'

type Rect = Omit<DOMRectReadOnly, 'toJSON'>

export const emptyRect: Rect = { width: 0, height: 0, top: 0, right: 0, bottom: 0, left: 0, x: 0, y: 0 }

/** Where the element lies in the window, kept up to date. */
export function useElementRect(element: Element | null | undefined): Rect {
  const [rect, setRect] = useState(emptyRect)
  useResizeCallback(element, () => element && setRect(element.getBoundingClientRect()))
  return element ? rect : emptyRect
}

export function useRefRect(reference: RefObject<Element | null>): Rect {
  const [element, setElement] = useState<Element | null>(null)
  // A reference tells nobody when it changes.
  useLayoutEffect(() => setElement(reference.current))
  return useElementRect(element)
}

/** Calls back when the element or the window has another size, and once at the start. */
export function useResizeCallback(element: Element | null | undefined, callback: () => void) {
  const latest = useRef(callback)
  useLayoutEffect(() => void (latest.current = callback))
  useEffect(() => {
    if (!element) return
    const call = () => latest.current()
    const observer = new ResizeObserver(call)
    observer.observe(element)
    // The element may move without growing. Dragging a window's edge tells more often than the screen draws.
    const callForWindow = throttled(call, 16)
    window.addEventListener('resize', callForWindow)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', callForWindow)
      callForWindow.cancel()
    }
  }, [element])
}
