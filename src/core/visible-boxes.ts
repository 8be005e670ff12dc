import { machine } from '../platform/machine'

/** Carries the boxes of the page that are to be seen, for windows that cover a screen to show little. */
export const VISIBLE_BOXES_CHANNEL = 'visible-boxes'

/** Reports where the element's children are, from now on. */
export function reportVisibleBoxes(of: Element) {
  let reported: string | undefined
  const report = () => {
    const boxes = [...of.children].map((child) => {
      const { x, y, width, height } = child.getBoundingClientRect()
      return { x, y, width, height }
    })
    const now = JSON.stringify(boxes)
    if (now !== reported) machine.send(VISIBLE_BOXES_CHANNEL, boxes)
    reported = now
  }
  // A hidden page isn't told of sizes, and a shown one lays its children out anew without changing them.
  new MutationObserver(report).observe(of, { subtree: true, childList: true, characterData: true, attributes: true })
  new ResizeObserver(report).observe(of)
  report()
}
