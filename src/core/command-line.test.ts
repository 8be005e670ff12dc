/*
 * Checks how switches are read from argument lists passed in directly, so the test runner's own
 * `process.argv` plays no part. Rows with a `glimmerfenn:` link, in either case, expect switches
 * after it to be ignored.
 */
import { expect, test } from 'vitest'
import { commandLineValue, dataDirectoryOverride, forcedUiDirection, webShellAddress } from './command-line'

// A value is returned only when splitting at "=" gives exactly two parts: `--bus=a=b` gives three,
// hence the empty text.
test.each([
  [[], undefined],
  [['--bus'], ''],
  [['--devtools', '--bus=did-login,first-render'], 'did-login,first-render'],
  [['--bus=a=b'], ''],
  [['glimmerfenn://x?--bus=did-login'], undefined],
  [['--bus=restart', 'GlimmerFenn:x', '--bus=did-login'], 'restart'],
  [['glimmerfenn://x', '--bus=did-login'], undefined],
])('%j sets the switch "bus" to %o', (argv, value) => {
  expect(commandLineValue('bus', argv)).toBe(value)
})

test('The data directory may contain "="', () => {
  expect(dataDirectoryOverride(['--GF-data-dir=/mnt/a=b'])).toBe('/mnt/a=b')
  // The first argument doesn't start with the switch; the second leaves an empty text, which `||`
  // turns into undefined.
  expect(dataDirectoryOverride(['x--GF-data-dir=/mnt', '--GF-data-dir='])).toBeUndefined()
})

test('The direction of the screens can be set on the command line', () => {
  expect([forcedUiDirection([]), forcedUiDirection(['--force-ui-direction=rtl'])]).toEqual(['ltr', 'rtl'])
})

test.each([
  [['--web-shell', 'http://localhost:5173/?a=b', '--GF-data-dir=/mnt'], 'http://localhost:5173/?a=b'],
  [['--web-shell=https://web.example/?a=b'], 'https://web.example/?a=b'],
  [['--GF-data-dir=/mnt'], undefined],
  [['glimmerfenn://x', '--web-shell', 'http://localhost'], undefined],
])('%j opens the web page %s', (argv, address) => expect(webShellAddress(argv)).toBe(address))

test('The data directory is also found after the address of a web page', () => {
  expect(dataDirectoryOverride(['--web-shell', 'http://localhost', '--GF-data-dir=/mnt'])).toBe('/mnt')
})

test.each([['--web-shell'], ['--web-shell', '--devtools'], ['--web-shell=file:///etc/passwd'], ['--web-shell', 'http://']])(
  '%s %s is refused with an error that shows an example',
  (...argv) => expect(() => webShellAddress(argv)).toThrow('like --web-shell=http://localhost:5173'),
)
