/*
 * Checks in a real browser that a menu and a calendar end up wholly inside a small window. Before
 * each test the viewport shrinks to 960 by 640, and afterwards it gets its usual size back.
 * Positions settle after rendering, so the tests poll the popup's box.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { DayPickerField } from '../fields/form/day-picker-field'
import { renderScene } from '../gallery/render-scene'
import { OfAButton } from '../menu.scenes'

/**
 * Read once while the module loads, before `beforeEach` first resizes the viewport.
 */
const { innerWidth: usualWidth, innerHeight: usualHeight } = window
// The smallest size of the application's main window.
beforeEach(() => page.viewport(960, 640))
afterEach(() => page.viewport(usualWidth, usualHeight))

const isInWindow = (element: Element) => {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
}

test('All entries of a menu that is taller than the window can be reached', async () => {
  await renderScene(OfAButton)
  const menu = page.getByRole('menu', { name: 'More' })
  await expect.poll(() => isInWindow(menu.element())).toBe(true)
  const entries = page.getByRole('menuitem').elements()
  // The first entry must have the focus already. Each press moves it one entry on and must scroll
  // that entry into view; the press on the last entry wraps round to the first.
  for (const entry of entries) {
    expect({ activeElement: document.activeElement, isInWindow: isInWindow(entry) }).toEqual({ activeElement: entry, isInWindow: true })
    await userEvent.keyboard('{ArrowDown}')
  }
  expect(document.activeElement).toBe(entries[0])
})

test.each([0, 290, 570])('The whole calendar of a field %i px below the top is visible', async (top) => {
  await renderScene(() => (
    <div style={{ position: 'fixed', top, right: 0 }}>
      <DayPickerField label="Race" onChange={() => {}} />
    </div>
  ))
  await userEvent.click(page.getByRole('combobox'))
  await expect.poll(() => isInWindow(page.getByRole('dialog').element())).toBe(true)
})
