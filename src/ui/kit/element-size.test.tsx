/*
 * Checks, in a real browser window, the measuring of elements, the breakpoint flags and the
 * joining of class names. Small components print what the hooks return, so the tests compare plain
 * text and poll until it settles.
 */
import { useRef } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { joinClassNames } from './class-names'
import { useRefRect } from './element-size'
import { useBreakpoints } from './theme/breakpoint-flags'

/**
 * The padding depends on the window's width and the inner width doesn't, so the element can move
 * without changing its size.
 */
function Measured({ width }: { width: string }) {
  const reference = useRef<HTMLDivElement>(null)
  const { width: measured, left } = useRefRect(reference)
  return (
    <div style={{ paddingLeft: '10vw' }}>
      <div ref={reference} style={{ width }}>
        {Math.round(measured)} at {Math.round(left)}
      </div>
    </div>
  )
}

test('A component follows the size and position of its element', async () => {
  await page.viewport(600, 400)
  const { container, rerender } = await render(<Measured width="100px" />)
  const text = (expected: string) => expect.poll(() => container.textContent).toBe(expected)
  await text('100 at 60')
  await rerender(<Measured width="200px" />)
  await text('200 at 60')
  // Only `left` changes, to 10% of 400. A ResizeObserver doesn't report a mere move, so this value
  // comes through the window's resize listener.
  await page.viewport(400, 400)
  await text('200 at 40')
})

function Flags() {
  return Object.entries(useBreakpoints())
    .filter(([name, isSet]) => isSet && /Mobile|Tablet$/.test(name))
    .map(([name]) => name)
    .join(' ')
}

// The names stand in the order in which the hook's result lists its keys. At 768 `isMobile` has
// ended, but `isAboveTablet` starts only at 769.
test.each([
  [369, 'isMobileTiny isMobileLandscape isMobile'],
  [480, 'isMobile isMobileLandscapeOrAbove'],
  [767, 'isMobile isMobileLandscapeOrAbove isAboveMobileLandscape'],
  [768, 'isMobileLandscapeOrAbove isTablet isAboveMobileLandscape'],
  [769, 'isMobileLandscapeOrAbove isTablet isAboveMobileLandscape isAboveTablet'],
])('At %i px, a window has the flags of the breakpoints that it has reached', async (width, flags) => {
  const { container } = await render(<Flags />)
  await page.viewport(width, 400)
  await expect.poll(() => container.textContent).toBe(flags)
})

test('Class names come from texts, lists and records', () => {
  expect(joinClassNames('a', 0, null, { b: true, c: false }, ['d', ['e', []]], true)).toBe('a b d e')
})
