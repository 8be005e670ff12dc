import { cdp } from 'vitest/browser'

/** Touches the middle of the element as a finger does, with the mouse events and the focus that follow if nobody cancels them. */
export const tap = (element: Element) => swipe(element, 0)

/** Draws the finger over the element by so many pixels. "touchCancel" is the system taking the touch away. */
export async function swipe(element: Element, distance: number, end: 'touchEnd' | 'touchCancel' = 'touchEnd') {
  // The page of the tests stands in a frame, made smaller to fit into the browser's window.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth)
  const scale = frame.width / innerWidth
  const { left, top, width, height } = element.getBoundingClientRect()
  const send = (type: 'touchStart' | 'touchMove' | typeof end, ...moved: number[]) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: moved.map((x) => ({ x: frame.left + (left + width / 2 + x) * scale, y: frame.top + (top + height / 2) * scale })),
    })
  await send('touchStart', 0)
  for (const moved of distance ? [distance / 2, distance] : []) await send('touchMove', moved)
  await send(end)
}
