import { hostname } from 'node:os'
import { expect, test } from 'vitest'
import { type Computer, inventory, thisComputer } from '../platform/node/computer'
import { type Config, config, required } from './config'
import { SystemInfoProvider } from './system-info'

const computer: Computer = {
  ...thisComputer,
  platform: 'win32',
  system: 'Windows_NT',
  release: '10.0.17134',
  architecture: 'x64',
  name: 'Zoë\r\nbike',
  node: '20.19.0',
  hasWindowsBluetooth: () => Promise.reject(new Error('no such command')),
}
const info = (changes: Partial<Computer>, locale?: string, build: Partial<Config> = {}) =>
  new SystemInfoProvider({ ...computer, ...changes }, () => locale, undefined, { ...config, ...build })

test('The agent string names the application, the build and the computer', () => {
  const release = { channel: 'Beta', version: '2026.46.1.522', gitCommitHash: 'ab12(parentCommits=cd34)', isRelease: true }
  const beta = info({}, 'es', release)
  expect(beta.agentString).toBe('2026.46.1.522-Beta Windows_NT 10.0.17134 x64 (Zo bike; es-ES) Node 20.19.0; Windows Release')
  expect({ deviceName: beta.deviceName, bundleHash: beta.bundleHash, isInternal: beta.isInternal }).toEqual({
    deviceName: 'Zoë bike',
    bundleHash: 'ab12',
    isInternal: false,
  })
  expect(info({}, 'de', { ...release, channel: 'production' }).displayableVersion).toBe('2026.46.1.522')
  expect([info({}).systemLocale, info({}, '').systemLocale, info({}).bundleHash]).toEqual(['en-US', '', 'development'])
})

test.each([
  ['win32', '10.0.17133', { ble: false, unsupported: false, os: '10.0.17133' }],
  ['win32', '10.0.22631', { ble: true, unsupported: false, os: '10.0.22631' }],
  ['win32', '11.0.0', { ble: true, unsupported: false, os: '11.0.0' }],
  ['linux', '11.0.0', { ble: false, unsupported: false, os: '11.0.0' }],
  ['darwin', '14.5.0', { ble: false, unsupported: true, os: 'macOS 14.5.0' }],
  ['darwin', '23.1.0', { ble: false, unsupported: false, os: 'macOS 23.1.0' }],
  ['darwin', '', { ble: false, unsupported: true, os: 'macOS ' }],
])('Bluetooth and system support are detected on %s %s', (platform, release, expected) => {
  const { isWindows10BleCompatible: ble, isUnsupportedOs: unsupported, os } = info({ platform, release })
  expect({ ble, unsupported, os }).toEqual(expected)
})

test("Bluetooth counts as missing when Windows doesn't answer", async () => {
  expect(await info({}).isWindows10BleActive()).toBe(false)
  expect(await info({ hasWindowsBluetooth: async () => true }).isWindows10BleActive()).toBe(true)
  expect(await info({ hasWindowsBluetooth: async () => true, platform: 'linux' }).isWindows10BleActive()).toBe(false)
})

test("The time zone is the member's or, if that is unknown, the system's", () => {
  const here = new SystemInfoProvider(computer, () => '').timezone
  expect(here).toBe(Intl.DateTimeFormat().resolvedOptions().timeZone)
  expect(new SystemInfoProvider(computer, () => '', { current: { tzdbIdentifier: 'Asia/Tokyo' } }).timezone).toBe('Asia/Tokyo')
})

test('The name and the inventory of this computer can be read', async () => {
  expect(thisComputer.name).toBe(hostname())
  expect(Object.keys(await inventory())).toEqual(['manufacturer', 'model', 'version', 'serial', 'uuid', 'sku'])
})

test('A fresh clone has all settings that a development build needs', () => {
  expect(required('passPhrase')).toMatch(/^[A-Za-z\d]{40}$/)
  expect(config.version).toMatch(/^\d+\.\d+\.\d+\.\d+$/)
  expect(() => required('passPhrase', {})).toThrow('VITE_PASS_PHRASE')
})
