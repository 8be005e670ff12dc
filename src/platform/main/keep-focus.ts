/**
 * While a dialog lies over a frame, that is inert, and the browser takes the focus out of the field in which somebody was writing.
 * This gives it back with the frame's own. Frames get this function as text, so it uses nothing from outside.
 */
export function keepFocus() {
  /** In milliseconds: who leaves a field earlier than the page has left it themselves. */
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
