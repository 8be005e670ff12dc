import { expect, test } from 'vitest'
import { documentDirection } from './window-arguments'

test.each([
  ['rtl', 'en-US', 'rtl'],
  ['ltr', 'ar-EG', 'ltr'],
  ['', 'ar-EG', 'rtl'],
  ['', 'de', 'ltr'],
])('With the direction "%s" on the command line and the system language %s, windows are written %s', (forced, locale, direction) => {
  expect(documentDirection(forced, locale)).toBe(direction)
})
