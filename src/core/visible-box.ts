import { machine } from '../platform/machine'

/** Carries the part of the page that is to be seen, from windows that cover a screen to show little. */
export const VISIBLE_BOX_CHANNEL = 'visible-box'

/** Reports where the element is, until the function that comes back ends it. An empty one hides the window. */
export function reportVisibleBox(element: HTMLElement): () => void {
  const sizes = new ResizeObserver(() => machine.send(VISIBLE_BOX_CHANNEL, boxOf(element)))
  sizes.observe(element)
  // It stands elsewhere then.
  sizes.observe(document.documentElement)
  return () => {
    sizes.disconnect()
    machine.send(VISIBLE_BOX_CHANNEL, { x: 0, y: 0, width: 0, height: 0 })
  }
}

/** Where it comes to rest, also while it still moves or grows there. */
function boxOf(element: HTMLElement) {
  const box = { x: 0, y: 0, width: element.offsetWidth, height: element.offsetHeight }
  for (let part: Element | null = element; part instanceof HTMLElement; part = part.offsetParent) {
    box.x += part.offsetLeft
    box.y += part.offsetTop
  }
  return box
}
