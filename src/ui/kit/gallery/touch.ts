import { cdp } from 'vitest/browser'

/** Simulates a finger that taps the middle of an element. Mouse events and focus follow, unless a handler cancels the touch. */
export const tap = (element: Element) => swipe(element, 0)

/** Simulates a finger that moves across an element by `distance` pixels. With "touchCancel", the operating system interrupts the touch. */
export async function swipe(element: Element, distance: number, end: 'touchEnd' | 'touchCancel' = 'touchEnd') {
  // The test browser wants positions in its window. The page with the tested component is in a frame there, which is scaled down to fit.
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
