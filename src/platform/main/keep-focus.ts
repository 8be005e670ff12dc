/**
 * Returns the focus to a text field in a frame after a dialog of the page around it has closed. While the dialog is open, the browser takes
 * the focus out of the frame. Frames get this function as text, so it must not use anything from outside.
 */
export function keepFocus() {
  /** Milliseconds. If a field lost the focus at most this long before the whole frame did, a dialog was the reason, not the user. */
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
