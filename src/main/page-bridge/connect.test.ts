import { EventEmitter } from 'node:events'
import { beforeEach, expect, test } from 'vitest'
import type { Speaker } from '../../platform/main/site'
import { handleBridgeConnect } from './connect'
import { builtInNamespaces } from './namespace-registry'

const origin = 'http://localhost:5173'
let site: EventEmitter
let window: EventEmitter
let told: any[]
let logged: string[]

const speaker = (from = origin, isTop = true): Speaker => ({ origin: from, isTop, tell: (text) => void told.push(JSON.parse(text)) })
const connect = (page: Speaker | undefined, request: unknown = { nonce: 'n', protocols: [1] }) =>
  site.emit('message', { channel: 'gf-bridge-connect', request }, page)
const ask = (page: Speaker, port: number, method: string) =>
  site.emit('message', { channel: 'gf-bridge-frame', port, frame: { t: 'req', id: 1, method, payload: 7 } }, page)
const frames = () => told.splice(0).map(({ port, frame, isClosed }) => [port, frame?.t ?? (isClosed ? 'closed' : 'port'), frame?.reason])

beforeEach(() => {
  site = new EventEmitter()
  window = new EventEmitter()
  told = []
  logged = []
  const registry = builtInNamespaces()
  registry.register('ride', { methods: { stop: () => ({ stop() {} }) } })
  const log = { log: (...values: unknown[]) => void logged.push(values.join(' ')) }
  handleBridgeConnect(window, site as never, `${origin}/start`, '1.2', log as never, registry)
})

test.each<[string, Speaker | undefined, unknown?]>([
  ['a frame that is gone', undefined],
  ['http://localhost:5174', speaker('http://localhost:5174')],
  [origin, speaker(origin, false)],
  ['no nonce', speaker(), { nonce: '', protocols: [1] }],
  ['no nonce', speaker(), { nonce: 'n', protocols: 1 }],
  ['no nonce', speaker(), null],
])('A request for a port is refused: %s', (reason, page, request) => {
  connect(page, request)
  expect(told).toEqual([])
  expect(logged).toEqual([expect.stringMatching(new RegExp(`^Shell refused a gfBridge connect .*${reason}`))])
})

test('A protocol number that is sent as text is not supported', () => {
  connect(speaker(), { nonce: 'n', protocols: ['1'] })
  expect(told.map(({ frame }) => frame?.reason)).toContain('unsupported')
})

test('Only the newest port works, and only for the document that has requested it', () => {
  const page = speaker()
  const next = speaker()
  connect(page)
  connect(page)
  expect(frames()).toEqual([
    [1, 'port', undefined],
    [1, 'hello', undefined],
    [1, 'bye', 'shutdown'],
    [1, 'closed', undefined],
    [2, 'port', undefined],
    [2, 'hello', undefined],
  ])
  ask(page, 1, 'shell.ping')
  ask(next, 2, 'shell.ping')
  expect(told).toEqual([])
  ask(page, 2, 'shell.ping')
  expect(told.splice(0)).toEqual([{ port: 2, frame: { t: 'res', id: 1, ok: true, result: 7 } }])
  site.emit('gone', page)
  ask(page, 2, 'shell.ping')
  expect(frames()).toEqual([
    [2, 'bye', 'navigated'],
    [2, 'closed', undefined],
  ])
  connect(next)
  window.emit('closed')
  expect(frames().at(-2)).toEqual([3, 'bye', 'shutdown'])
})

test('A result that contains a function is answered with an error', () => {
  const page = speaker()
  connect(page)
  ask(page, 1, 'ride.stop')
  expect(told.at(-1).frame).toMatchObject({ ok: false, error: { code: 'internal' } })
})
