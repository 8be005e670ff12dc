import { machine } from '../platform/machine'

/** The IPC channel that reports which part of a window is visible, for transparent windows that cover the whole screen. */
export const VISIBLE_BOX_CHANNEL = 'visible-box'

/**
 * Tells the main process which part of the window is visible: the one that `element` covers. The returned function stops these reports. It
 * also reports an empty box, which hides the window.
 */
export function reportVisibleBox(element: HTMLElement): () => void {
  const sizes = new ResizeObserver(() => machine.send(VISIBLE_BOX_CHANNEL, boxOf(element)))
  sizes.observe(element)
  // Observe the page's size as well: when it changes, the element may move.
  sizes.observe(document.documentElement)
  return () => {
    sizes.disconnect()
    machine.send(VISIBLE_BOX_CHANNEL, { x: 0, y: 0, width: 0, height: 0 })
  }
}

/** Returns the element's final position and size, even while an animation still moves it. */
function boxOf(element: HTMLElement) {
  const box = { x: 0, y: 0, width: element.offsetWidth, height: element.offsetHeight }
  for (let part: Element | null = element; part instanceof HTMLElement; part = part.offsetParent) {
    box.x += part.offsetLeft
    box.y += part.offsetTop
  }
  return box
}
