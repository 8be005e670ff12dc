import { expect, test } from 'vitest'
import { documentDirection } from './window-arguments'

test.each([
  ['rtl', 'en-US', 'rtl'],
  ['ltr', 'ar-EG', 'ltr'],
  ['', 'ar-EG', 'rtl'],
  ['', 'de', 'ltr'],
])('With the switch set to "%s" and a system in %s, windows read %s', (forced, locale, direction) => {
  expect(documentDirection(forced, locale)).toBe(direction)
})
