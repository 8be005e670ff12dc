/**
 * Returns the focus to a text field inside a frame after a dialog has closed. While a dialog covers the frame, the frame is inert, and
 * the browser takes the focus out of the field. Frames get this function as text, so it must not use anything from outside.
 */
export function keepFocus() {
  /** Limit in milliseconds. If a field lost the focus at most this long before the page did, the dialog was the reason, not the user. */
  const together = 300
  let left: { field: Element; at: number } | undefined
  let taken: Element | undefined
  const focused = () => (document.activeElement === document.body ? null : document.activeElement)
  addEventListener('focusout', ({ target, timeStamp: at }) => (left = { field: target as Element, at }))
  addEventListener('blur', ({ timeStamp }) => {
    taken = focused() ?? (left && timeStamp - left.at < together ? left.field : undefined)
  })
  addEventListener('focus', () => {
    if (!focused() && taken instanceof HTMLElement) taken.focus({ preventScroll: true })
    taken = undefined
  })
}
