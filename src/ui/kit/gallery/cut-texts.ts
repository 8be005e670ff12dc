/** Texts that leave the frame around them, or that something cuts off without an ellipsis. Each with the place where it does. */
export function textsOutside(root: Node): string[] {
  const found: string[] = []
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const frame = text.textContent?.trim() && text.parentElement?.checkVisibility({ visibilityProperty: true }) && frameLeft(text)
    if (frame) found.push(`"${text.textContent}" leaves ${frame.outerHTML.slice(0, 120)}`)
  }
  return found
}

function frameLeft(text: Node): Element | undefined {
  // Large letters are higher than their line.
  const tolerance = text.parentElement ? Number.parseFloat(getComputedStyle(text.parentElement).fontSize) * 0.25 : 0
  const range = document.createRange()
  range.selectNodeContents(text)
  let { left, right, top, bottom } = range.getBoundingClientRect()
  // Fields show a text of their own in place of this one.
  if (left === right) return undefined
  for (let element = text.parentElement; element && element !== document.body; element = element.parentElement) {
    const style = getComputedStyle(element)
    // For screen readers only.
    if (style.clipPath !== 'none') return undefined
    const box = element.getBoundingClientRect()
    // What finds no room in a row of one line wraps, and is left out whole.
    if (style.flexWrap === 'wrap' && style.overflowY === 'hidden' && top >= box.bottom - tolerance) return undefined
    if ((style.textOverflow === 'ellipsis' && style.overflowX !== 'visible') || style.webkitLineClamp !== 'none') {
      left = Math.max(left, box.left)
      right = Math.min(right, box.right)
    }
    if (style.webkitLineClamp !== 'none') {
      top = Math.max(top, box.top)
      bottom = Math.min(bottom, box.bottom)
    }
    // Readers scroll down to it, but not along a line.
    if (['auto', 'scroll'].includes(style.overflowY)) top = bottom = box.top
    const isFrame =
      element.matches('button, label') ||
      style.overflowX !== 'visible' ||
      style.borderLeftStyle !== 'none' ||
      style.backgroundColor !== 'rgba(0, 0, 0, 0)'
    const isLeft = left < box.left - 1 || right > box.right + 1 || top < box.top - tolerance || bottom > box.bottom + tolerance
    if (isFrame && isLeft) return element
  }
  return undefined
}
