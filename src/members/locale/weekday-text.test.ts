import { afterEach, expect, test } from 'vitest'
import { Locale } from '../../enums/member'
import { i18n } from './catalog'
import { briefWeekdays, shortWeekdays } from './weekday-text'

afterEach(() => i18n.activate(Locale.English))

test('Each weekday has a distinct name that fits its column', () => {
  for (const locale of Object.values(Locale)) {
    i18n.activate(locale)
    expect(Math.max(...shortWeekdays().map((name) => name.length)), locale).toBeLessThan(5)
    expect(new Set(briefWeekdays()).size).toBe(7)
  }
  i18n.activate(Locale.PortuguesePt)
  expect(briefWeekdays().join(' ')).toBe('seg ter qua qui sex sáb dom')
})
