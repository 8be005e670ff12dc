import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { focusVisibleRing, isNonEmptyText, pointerFocusSuppression } from './focus'
import { renderScene } from './gallery/render-scene'
import { kitElement } from './kit-element'
import { ThemeMode } from './tokens'

const Field = kitElement('input')(focusVisibleRing, pointerFocusSuppression)

test('A text field shows its focus ring to the keyboard only, in two tones and at once', async () => {
  const screen = await renderScene(
    () => (
      <>
        <Field aria-label="First" />
        <Field aria-label="Second" />
      </>
    ),
    { mode: ThemeMode.Light },
  )
  const ring = () => {
    const { outline, boxShadow } = getComputedStyle(document.activeElement as Element)
    return [outline, boxShadow]
  }
  await userEvent.click(screen.getByLabelText('First'))
  expect(document.activeElement?.matches(':focus-visible')).toBe(true)
  await expect.poll(ring).toEqual([expect.stringContaining('none'), 'none'])
  await userEvent.tab()
  await expect.poll(ring).toEqual(['rgb(29, 29, 29) solid 2px', 'rgb(250, 250, 250) 0px 0px 0px 2px'])
})

test.each([
  ['  ', false],
  [' a ', true],
  [5, false],
])('Whether %j can name a control: %s', (value, isName) => {
  expect(isNonEmptyText(value)).toBe(isName)
})
