import { EventEmitter } from 'node:events'
import { setImmediate as turn } from 'node:timers/promises'
import { beforeEach, expect, test } from 'vitest'
import { TestClock } from '../core/clock'
import type { SiteOptions } from '../platform/main/site'
import { ShellWindow } from './shell-window'

const url = 'https://web.example/shell'
let clock: TestClock
let site: EventEmitter
let options: SiteOptions
let loads: string[]
let logged: string[]
let opened: string[]

beforeEach(() => {
  clock = new TestClock()
  site = new EventEmitter()
  loads = []
  logged = []
  opened = []
  const createSite = (given: SiteOptions) => {
    options = given
    return site
  }
  const window = Object.assign(new EventEmitter(), { load: (address: string) => void loads.push(address), createSite, setBounds() {} })
  const screens = async () => [{ primary: true, workArea: { x: 0, y: 0, width: 1600, height: 1000 } }]
  const application = { version: '1', screens, openExternal: async (address: string) => void opened.push(address) }
  const log = { log: (text: string) => void logged.push(text) }
  new ShellWindow(url, false, application as never, log as never, clock, window as never)
})

test.each([
  ['https://web.example/other', true, false],
  ['http://web.example/shell', false, false],
  ['https://web.example:444/', false, false],
  ['http://localhost:5174/', true, true],
  ['https://127.0.0.12/', true, true],
  ['http://[::1]:80/', true, true],
  ['https://127.0.0.1.else.example/', false, false],
  ['https://localhost.else.example/', false, false],
  ['https://localhost@else.example/', false, false],
  ['ftp://localhost/', false, false],
])('%s may be shown: %s, and without a valid certificate: %s', (address, isShown, isTrusted) => {
  expect({ shows: options.shows(address), trusts: options.trusts(address) }).toEqual({ shows: isShown, trusts: isTrusted })
})

test('A page that fails to load is tried 30 more times, and as often again after it has loaded once', () => {
  const fail = (times: number) => {
    for (let time = 0; time < times; time++) {
      site.emit('failed', url, 'ConnectionRefused')
      site.emit('arrived', loads.at(-1))
      clock.pass(2000)
    }
  }
  fail(30)
  site.emit('arrived', url)
  fail(31)
  expect(loads.filter((address) => address === url)).toHaveLength(61)
  expect(decodeURIComponent(loads.at(-1)!)).toContain('Stopped retrying')
  expect(clock.waiting).toBe(0)
})

test('Links to other sites open in the browser if their address is allowed', async () => {
  site.emit('left', 'https://else.example/')
  site.emit('left', 'file:///etc/passwd')
  await turn()
  expect(opened).toEqual(['https://else.example/'])
  expect(logged).toEqual(['Shell blocked a navigation to file:///etc/passwd'])
})
