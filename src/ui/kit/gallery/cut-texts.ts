/** Finds texts in the page that overflow the frame around them or are cut off without an ellipsis. Returns each text with that frame. */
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
  // Large letters are a little taller than their line, which doesn't count as overflowing.
  const tolerance = text.parentElement ? Number.parseFloat(getComputedStyle(text.parentElement).fontSize) * 0.25 : 0
  const range = document.createRange()
  range.selectNodeContents(text)
  let { left, right, top, bottom } = range.getBoundingClientRect()
  // A text without a width isn't visible, such as the initial text of a text area.
  if (left === right) return undefined
  for (let element = text.parentElement; element && element !== document.body; element = element.parentElement) {
    const style = getComputedStyle(element)
    // Texts with a `clip-path` are invisible. Only screen readers read them.
    if (style.clipPath !== 'none') return undefined
    const box = element.getBoundingClientRect()
    // A row that wraps and hides its overflow leaves out whole items on purpose, so their texts don't count as cut off.
    if (style.flexWrap === 'wrap' && style.overflowY === 'hidden' && top >= box.bottom - tolerance) return undefined
    if ((style.textOverflow === 'ellipsis' && style.overflowX !== 'visible') || style.webkitLineClamp !== 'none') {
      left = Math.max(left, box.left)
      right = Math.min(right, box.right)
    }
    if (style.webkitLineClamp !== 'none') {
      top = Math.max(top, box.top)
      bottom = Math.min(bottom, box.bottom)
    }
    // Members can scroll down to a text in a scrollable area, so only its horizontal position counts.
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
