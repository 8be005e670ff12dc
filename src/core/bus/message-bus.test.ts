import { DateTime, Duration } from 'luxon'
import { expect, test, vi } from 'vitest'
import { FakeWindow } from '../../platform/fake-document'
import { Ipc } from '../../platform/main/ipc'
import { TestClock } from '../clock'
import { DocumentMessageBus } from './document-message-bus'
import { type BusRequest, MainMessageBus } from './main-message-bus'
import { type MessageBus, MessageBusWaitTimeoutError } from './message-bus'
import { type Message, MessageType } from './message-type'

const { Simple, DidLogin, FirstRender, RequestLogout, SyncExecuteFull } = MessageType

function processes() {
  const clock = new TestClock(1_000_000)
  const ipc = new Ipc()
  const main = new MainMessageBus(ipc, clock)
  const open = (role?: string) => {
    const window = new FakeWindow(ipc, role)
    main.attach(window)
    return { window, document: window.document, bus: new DocumentMessageBus(window.document.machine, clock) }
  }
  return { clock, ipc, main, open, a: open(), b: open() }
}

/** Records which of the buses receive a message of this type, in the order of arrival. */
function heard(buses: Record<string, MessageBus>, type: MessageType = DidLogin) {
  const names: string[] = []
  for (const [name, bus] of Object.entries(buses)) bus.subscribe(type, () => names.push(name))
  return names
}

test('A message reaches every process once, whichever of them publishes it', async () => {
  const { main, a, b } = processes()
  const names = heard({ main, a: a.bus, b: b.bus })
  await a.bus.publish({ type: DidLogin, id: 42 })
  await main.publish({ type: DidLogin, id: 42 })
  expect(names).toEqual(['a', 'main', 'b', 'main', 'a', 'b'])
})

test("Sensor messages aren't sent to windows that don't use sensors", async () => {
  const { main, a, open } = processes()
  const login = open('login')
  const names = heard({ main, a: a.bus, login: login.bus }, MessageType.UsbManagerAntMessage)
  await main.publish({ type: MessageType.UsbManagerAntMessage, data: [164] })
  expect(names).toEqual(['main', 'a'])
})

test('Date-times and durations keep their type on the way, and texts in the same format become date-times and durations', async () => {
  const { a, b } = processes()
  const arrived: any[] = []
  b.bus.subscribe(MessageType.BusValue, ({ payload }) => arrived.push(payload))
  const payload = {
    written: [DateTime.fromISO('2024-05-01T10:00:00.250+02:00', { setZone: true }), Duration.fromObject({ minutes: 90, seconds: 1.5 })],
    texts: ['2024-05-01T10:00:00', '2024-05-01T10:00:00-05:30', 'P2W', 'PT0.5S'],
    sensor: { localName: 'P2M', text: 'PT5M' },
    others: ['2024-05-01', '2024-13-01T10:00:00', '2024-05-01T10:00:00+|', 'P', 'PT', 'P1DT', 'Pause', 'P-1D', '', 7, null],
  }
  await a.bus.publish({ type: MessageType.BusValue, gateName: 'SystemInfo', payload })
  const [{ written, texts, sensor, others }] = arrived
  expect([...written, ...texts].map((value) => [value.constructor, value.toISO()])).toEqual([
    [DateTime, '2024-05-01T08:00:00.250Z'],
    [Duration, 'PT90M1.5S'],
    [DateTime, '2024-05-01T10:00:00.000Z'],
    [DateTime, '2024-05-01T15:30:00.000Z'],
    [Duration, 'P2W'],
    [Duration, 'PT0.5S'],
  ])
  expect({ sensor, others }).toEqual({ sensor: payload.sensor, others: payload.others })
})

test('A request gets the first answer, from any process', async () => {
  const { clock, main, a, b } = processes()
  b.bus.subscribe(SyncExecuteFull, (_, reply) => {
    reply?.({ type: Simple, message: 'success' })
    reply?.({ type: Simple, message: 'error' })
  })
  const ask = (bus: MessageBus) => bus.publish({ type: SyncExecuteFull }, { wait: { debugName: 'full sync' } })
  expect(await Promise.all([a.bus, main].map(ask))).toEqual(Array(2).fill({ type: Simple, message: 'success' }))
  expect(clock.waiting).toBe(0)
  expect(await ask(b.bus)).toEqual({ type: Simple, message: 'success' })
})

test('A request without an answer fails after its timeout, and a later answer is ignored', async () => {
  const { clock, main, a, b } = processes()
  const replies: (() => void)[] = []
  main.subscribe(SyncExecuteFull, (_, reply) => replies.push(() => reply?.({ type: Simple, message: 'late' })))
  const settled: unknown[] = []
  const wait = (bus: MessageBus, timeout?: number) =>
    bus.publish({ type: SyncExecuteFull }, { wait: { timeout, debugName: `${timeout} s` } }).catch((error) => settled.push(error))
  const waits = [wait(a.bus, 3), wait(b.bus, 0), wait(main)]
  clock.pass(14_999)
  await waits[0]
  expect(settled).toEqual([new MessageBusWaitTimeoutError('3 s')])
  clock.pass(1)
  await Promise.all(waits)
  expect(settled).toHaveLength(3)
  for (const reply of replies) reply()
  expect(clock.waiting).toBe(0)
})

test('A subscriber that throws ends the delivery, and `publish` fails', async () => {
  const { clock, main, a, b } = processes()
  a.bus.subscribe(RequestLogout, () => {
    throw new Error('not now')
  })
  const names = heard({ a: a.bus, main, b: b.bus }, RequestLogout)
  await expect(a.bus.publish({ type: RequestLogout })).rejects.toThrow('not now')
  await expect(a.bus.publish({ type: RequestLogout }, { wait: {} })).rejects.toThrow('not now')
  expect({ names, waiting: clock.waiting }).toEqual({ names: [], waiting: 0 })
})

test('Messages are accepted only from the current document of an attached window', async () => {
  const { ipc, main, a, b } = processes()
  const names = heard({ main, b: b.bus })
  const stranger = new FakeWindow(ipc)
  await new DocumentMessageBus(stranger.document.machine).publish({ type: DidLogin, id: 1 })
  a.window.reload()
  await a.bus.publish({ type: DidLogin, id: 2 })
  const reloaded = new DocumentMessageBus(a.window.document.machine)
  a.window.emit('closed')
  await reloaded.publish({ type: DidLogin, id: 3 })
  b.document.machine.send('message-bus', { channel: DidLogin, payload: '{}' })
  expect(names).toEqual([])
  main.attach(a.window)
  await reloaded.publish({ type: DidLogin, id: 4 })
  expect(names).toEqual(['main', 'b'])
})

test('A paused window gets its messages when it resumes, except requests that have timed out', async () => {
  const { clock, main, a, b } = processes()
  const arrived: Message[] = []
  for (const type of [DidLogin, SyncExecuteFull, FirstRender]) b.bus.subscribe(type, (message) => arrived.push(message))
  const ask = (timeout: number) => a.bus.publish({ type: SyncExecuteFull }, { wait: { timeout } }).catch(() => {})
  main.pause(b.window)
  await main.publish({ type: DidLogin, id: 1 })
  main.pause(b.window)
  const requests = [ask(5), ask(30)]
  await main.publish({ type: FirstRender })
  expect(arrived).toEqual([])
  clock.pass(5000)
  main.resume(b.window)
  expect(arrived).toEqual([{ type: DidLogin, id: 1 }, { type: SyncExecuteFull }, { type: FirstRender }])

  main.pause(b.window)
  await main.publish({ type: DidLogin, id: 2 })
  main.detach(b.window)
  main.resume(b.window)
  expect(arrived).toHaveLength(3)
  clock.pass(30_000)
  await Promise.all(requests)
})

test('An observer can answer a request and keep it from all others', async () => {
  const { main, a, b } = processes()
  const names = heard({ main, b: b.bus }, SyncExecuteFull)
  const seen: BusRequest[] = []
  const remove = main.observeRequests((request) => {
    seen.push(request)
    request.preventForwarding()
    request.respond({ type: Simple, message: 'error: stopped' })
    request.respond({ type: Simple, message: 'again' })
  })
  const ask = () => a.bus.publish({ type: SyncExecuteFull }, { wait: {} })
  expect(await ask()).toEqual({ type: Simple, message: 'error: stopped' })
  expect({ seenCount: seen.length, sender: seen[0]?.sender, isPending: seen[0]?.isPending(), names }).toEqual({
    seenCount: 1,
    sender: a.document,
    isPending: false,
    names: [],
  })
  remove()
  b.bus.subscribe(SyncExecuteFull, (_, reply) => reply?.({ type: Simple, message: 'success' }))
  expect(await ask()).toEqual({ type: Simple, message: 'success' })
  expect(seen).toHaveLength(1)
})

test('Observers are told how a request ended', async () => {
  const { clock, main, open } = processes()
  const ends: unknown[] = []
  main.observeRequests((request) => request.onSettled((reply) => ends.push([request.sender?.window.id, reply])))
  const answered = open()
  const late = open()
  const closed = open()
  const asks = [answered, late, closed].map(({ bus }, i) =>
    bus.publish({ type: SyncExecuteFull }, { wait: { timeout: 20 + i } }).catch(() => {}),
  )
  closed.document.end()
  main.subscribe(SyncExecuteFull, (_, reply) => reply?.({ type: Simple, message: 'success' }))
  await answered.bus.publish({ type: SyncExecuteFull }, { wait: {} })
  clock.pass(25_000)
  await Promise.all(asks)
  const [id, lateId, closedId] = [answered, late, closed].map(({ window }) => window.id)
  expect(ends).toEqual([
    [closedId, undefined],
    [id, { type: Simple, message: 'success' }],
    [id, undefined],
    [lateId, undefined],
  ])
})

test('An interceptor holds a message back and delivers it later, once', async () => {
  const { main, a, b } = processes()
  const names = heard({ main, b: b.bus }, RequestLogout)
  const release = vi.fn()
  const remove = main.interceptMessages((delivery) => {
    if (delivery.message.type !== RequestLogout) return true
    release.mockImplementation(() => {
      delivery.deliver()
      return [delivery.sender, delivery.isSenderCurrent()]
    })
    return false
  })
  await a.bus.publish({ type: RequestLogout })
  expect(names).toEqual([])
  expect({ release: release(), names }).toEqual({ release: [a.document, true], names: ['main', 'b'] })
  a.window.reload()
  expect({ release: release(), names }).toEqual({ release: [a.document, false], names: ['main', 'b'] })
  remove()
  await main.publish({ type: RequestLogout })
  expect(names).toEqual(['main', 'b', 'main', 'b'])
})
