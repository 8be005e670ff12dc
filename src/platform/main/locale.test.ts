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
])('the system locale %s becomes the browser locale %s', (system, browser) => expect(browserLocale(system)).toBe(browser))
