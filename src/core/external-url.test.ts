/*
 * Checks which addresses `resolveAllowedExternalUrl` lets through, and in which spelling.
 */
import { expect, test } from 'vitest'
import { resolveAllowedExternalUrl } from './external-url'

const base = 'https://gf.example:8443/calendar?week=3#top'

// A percent sign stays only before two hex digits: '%41' is kept, while '%4%' becomes '%254%25'.
// The leading tab turns into '%09', after which the text no longer starts with a scheme and is
// refused.
test.each([
  ['https://gf.example/a b?q=%41%4%', undefined, 'https://gf.example/a%20b?q=%41%254%25'],
  ['HTTPS://gf.example/"<ü>"', undefined, 'HTTPS://gf.example/%22%3Cü%3E%22'],
  ['mailto:help@gf.example', undefined, 'mailto:help@gf.example'],
  ['\thttps://gf.example', undefined, undefined],
  ['javascript:alert(1)', base, undefined],
  ['file:///etc/passwd', base, undefined],
  ['httpsx://gf.example', undefined, undefined],
  ['https:\\\\gf.example', undefined, undefined],
  ['/plans?new', base, 'https://gf.example:8443/plans?new'],
  ['/plans', undefined, undefined],
  ['/plans', 'file:///home', undefined],
  ['/plans', 'https:x//gf.example', undefined],
  ['//other.example/', base, undefined],
  ['plans', base, undefined],
  ['', base, undefined],
  [['https://gf.example'], base, undefined],
])('The address %o with the base %o opens %o', (address, from, opened) => {
  expect(resolveAllowedExternalUrl(address, from)).toBe(opened)
})
