import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { throttled } from '../../core/throttle'

type Rect = Omit<DOMRectReadOnly, 'toJSON'>

export const emptyRect: Rect = { width: 0, height: 0, top: 0, right: 0, bottom: 0, left: 0, x: 0, y: 0 }

/** An element's position and size in the window, kept up to date. */
export function useElementRect(element: Element | null | undefined): Rect {
  const [rect, setRect] = useState(emptyRect)
  useResizeCallback(element, () => element && setRect(element.getBoundingClientRect()))
  return element ? rect : emptyRect
}

export function useRefRect(reference: RefObject<Element | null>): Rect {
  const [element, setElement] = useState<Element | null>(null)
  // A React ref doesn't report when its element changes, so it's read after each render.
  useLayoutEffect(() => setElement(reference.current))
  return useElementRect(element)
}

/** Runs the callback when the size of the element or the window changes, and once at the start. */
export function useResizeCallback(element: Element | null | undefined, callback: () => void) {
  const latest = useRef(callback)
  useLayoutEffect(() => void (latest.current = callback))
  useEffect(() => {
    if (!element) return
    const call = () => latest.current()
    const observer = new ResizeObserver(call)
    observer.observe(element)
    // When the window changes its size, the element may move without changing its own. Throttled, as dragging a window's edge sends more
    // events than the screen draws frames.
    const callForWindow = throttled(call, 16)
    window.addEventListener('resize', callForWindow)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', callForWindow)
      callForWindow.cancel()
    }
  }, [element])
}
