import { cdp } from 'vitest/browser'

/** Touches the middle of the element as a finger does, with the mouse events and the focus that follow if nobody cancels them. */
export async function tap(element: Element) {
  // The page of the tests stands in a frame, made smaller to fit into the browser's window.
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth)
  const scale = frame.width / innerWidth
  const { left, top, width, height } = element.getBoundingClientRect()
  const point = { x: frame.left + (left + width / 2) * scale, y: frame.top + (top + height / 2) * scale }
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point] })
  await cdp().send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}
