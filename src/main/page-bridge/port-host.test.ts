import { setImmediate as turn } from 'node:timers/promises'
import { beforeEach, expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import type { ChannelPolicy } from './conflating-buffer'
import { builtInNamespaces } from './namespace-registry'
import { BridgePortHost, GfBridgeInvalidPayloadError } from './port-host'

let clock: TestClock
let sent: any[]
let logged: string[]
let ask: (frame: unknown) => void
let closeFromPage: () => void
let emit: (...items: unknown[]) => void
let running: number

const unsupported = () => {}

function connect(pageProtocols = [1], policy: ChannelPolicy = {}) {
  const registry = builtInNamespaces()
  const open = (push: (item: unknown) => void) => {
    running++
    emit = (...items) => items.forEach(push)
    push('first')
    return () => void running--
  }
  const methods = {
    later: async (value: unknown) => value,
    fails: () => Promise.reject(new Error('No trainer')),
    refuses: (data: unknown) => {
      throw new GfBridgeInvalidPayloadError('Not a ride', data)
    },
    unsupported: () => unsupported,
  }
  registry.register('ride', { methods, channels: { power: { policy, open } } })
  const port = {
    post(frame: any) {
      if (frame.result === unsupported) throw new Error('No function')
      sent.push(frame)
    },
    start(receive: typeof ask, closed: () => void) {
      ask = receive
      closeFromPage = closed
    },
    close: () => void sent.push('closed'),
  }
  const log = { log: (text: string) => void logged.push(text) }
  const host = new BridgePortHost({ port, registry, hostVersion: '1.2', pageProtocols, log: log as never, clock })
  return { host, registry }
}

beforeEach(() => {
  clock = new TestClock()
  sent = []
  logged = []
  running = 0
})

test.each([
  [[1, 2], 1, []],
  [[2, 3], null, [{ t: 'bye', reason: 'unsupported' }, 'closed']],
])('a page that speaks %j gets protocol %s', (protocols, protocol, then) => {
  const { registry } = connect(protocols)
  expect(sent).toEqual([{ t: 'hello', protocol, namespaces: ['ride', 'shell'], hostVersion: '1.2' }, ...then])
  expect(() => registry.register('late', {})).toThrow('would never reach it')
})

test.each([
  ['shell.ping', { ride: 7 }, { ok: true, result: { ride: 7 } }],
  ['ride.later', 3, { ok: true, result: 3 }],
  ['ride.fails', 0, { ok: false, error: { code: 'internal', message: 'No trainer' } }],
  ['ride.refuses', 'x', { ok: false, error: { code: 'invalid_payload', message: 'Not a ride', data: 'x' } }],
  ['ride.unsupported', 0, { ok: false, error: { code: 'internal', message: expect.stringContaining('could not carry') } }],
  ['shell', 0, { ok: false, error: { code: 'unknown_method', message: expect.stringContaining('no method "shell"') } }],
  ['shell.toString', 0, { ok: false, error: { code: 'unknown_method', message: expect.anything() } }],
  ['files.read', 0, { ok: false, error: { code: 'unsupported', message: expect.stringContaining('method "files.read"') } }],
])('%s(%j) answers %j', async (method, payload, answer) => {
  connect()
  ask({ t: 'req', id: 4, method, payload })
  await turn()
  expect(sent.slice(1)).toEqual([{ t: 'res', id: 4, ...answer }])
})

test('Ids are accepted only in rising order, and invalid frames get no answer', () => {
  connect()
  for (const id of [3, 3, 2, 0, 1.5, '4', 5]) ask({ t: 'req', id, method: 'shell.ping' })
  for (const frame of [null, 'req', { t: 'req', id: 9 }, { t: 'unsub', id: 9 }]) ask(frame)
  expect(sent.slice(1).map(({ id }) => id)).toEqual([3, 5])
  expect(logged).toHaveLength(2)
})

test('Items follow the answer to a subscription; fast ones come together, and the oldest are dropped', () => {
  connect([1], { queueLimit: 2 })
  ask({ t: 'sub', id: 1, channel: 'ride.power' })
  emit('b', 'c')
  clock.pass(100)
  emit('d', 'e', 'f')
  clock.pass(100)
  clock.pass(100)
  emit('g')
  expect(sent.slice(1)).toEqual([
    { t: 'res', id: 1, ok: true, result: null },
    { t: 'ev', id: 1, items: ['first'], dropped: 0 },
    { t: 'ev', id: 1, items: ['b', 'c'], dropped: 0 },
    { t: 'ev', id: 1, items: ['e', 'f'], dropped: 1 },
    { t: 'ev', id: 1, items: ['g'], dropped: 1 },
  ])
  ask({ t: 'unsub', id: 1 })
  emit('h')
  expect({ running, waiting: clock.waiting, sentCount: sent.length }).toEqual({ running: 0, waiting: 0, sentCount: 6 })
})

test('Only the newest item of each key is delivered, and a second subscriber starts with the last ones', () => {
  connect([1], { mode: 'conflate', key: (item) => item[0], retained: true })
  ask({ t: 'sub', id: 1, channel: 'ride.power' })
  clock.pass(100)
  emit('a1', 'b1', 'a2')
  clock.pass(100)
  ask({ t: 'sub', id: 2, channel: 'ride.power' })
  expect(sent.filter(({ t }) => t === 'ev')).toEqual([
    { t: 'ev', id: 1, items: [], dropped: 0, initial: true },
    { t: 'ev', id: 1, items: ['first'], dropped: 0 },
    { t: 'ev', id: 1, items: ['b1', 'a2'], dropped: 1 },
    { t: 'ev', id: 2, items: ['first', 'b1', 'a2'], dropped: 0, initial: true },
  ])
})

test.each([
  ['the host closes the port', true],
  ['the page closes the port', false],
])('When %s, all producers stop', (_, isOurs) => {
  const { host } = connect()
  ask({ t: 'sub', id: 1, channel: 'ride.power' })
  sent = []
  if (isOurs) host.dispose('navigated')
  else closeFromPage()
  host.dispose('shutdown')
  ask({ t: 'req', id: 2, method: 'shell.ping' })
  expect(sent).toEqual(isOurs ? [{ t: 'bye', reason: 'navigated' }, 'closed'] : ['closed'])
  expect({ running, waiting: clock.waiting }).toEqual({ running: 0, waiting: 0 })
})
