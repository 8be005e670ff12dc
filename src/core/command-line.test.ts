import { expect, test } from 'vitest'
import { commandLineValue, dataDirectoryOverride, forcedUiDirection } from './command-line'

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

test('the data directory is taken whole', () => {
  expect(dataDirectoryOverride(['--GF-data-dir=/mnt/a=b'])).toBe('/mnt/a=b')
  expect(dataDirectoryOverride(['x--GF-data-dir=/mnt', '--GF-data-dir='])).toBeUndefined()
})

test('a direction can be forced', () => {
  expect([forcedUiDirection([]), forcedUiDirection(['--force-ui-direction=rtl'])]).toEqual(['ltr', 'rtl'])
})
