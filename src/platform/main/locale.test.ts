import { expect, test } from 'vitest'
import { browserLocale } from './locale'

test.each([
  ['de-AT', 'de'],
  ['en-GB', 'en-GB'],
  ['es-ES', 'es'],
  ['es-MX', 'es-419'],
  ['pt-BR', 'pt-BR'],
  ['pt-AO', 'pt-PT'],
  ['zh-SG', 'zh-CN'],
  ['zh-HK', 'zh-TW'],
])('a system in %s has a browser in %s', (system, browser) => expect(browserLocale(system)).toBe(browser))
