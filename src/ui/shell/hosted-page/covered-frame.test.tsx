import { expect, test } from 'vitest'
import { keepFocus } from '../../../platform/main/keep-focus'

test('The focus returns to the text field of a framed page when the dialog over it has closed', async () => {
  const frame = document.createElement('iframe')
  frame.srcdoc = `<input><input><script>(${keepFocus})()</script>`
  const button = document.createElement('button')
  document.body.append(frame, button)
  await new Promise((loaded) => frame.addEventListener('load', loaded))
  const page = frame.contentDocument!
  const cover = (isCovered: boolean) => {
    frame.inert = isCovered
    const focused = isCovered ? button : frame
    focused.focus()
  }
  const field = page.querySelectorAll('input')[1]!
  field.focus()
  for (const _ of ['once', 'again']) {
    cover(true)
    await expect.poll(() => page.activeElement).toBe(page.body)
    cover(false)
    await expect.poll(() => page.activeElement).toBe(field)
  }
  // If no field of the hosted page has the focus when the dialog opens, none gets it when the dialog closes.
  field.blur()
  await new Promise((passed) => setTimeout(passed, 350))
  cover(true)
  cover(false)
  await new Promise((passed) => setTimeout(passed, 50))
  expect(page.activeElement).toBe(page.body)
  frame.remove()
  button.remove()
})
