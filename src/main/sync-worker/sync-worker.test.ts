import type { EventEmitter } from 'node:events'
import { beforeEach, expect, test, vi } from 'vitest'
import { DocumentMessageBus } from '../../core/bus/document-message-bus'
import { MainMessageBus } from '../../core/bus/main-message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { TestClock } from '../../core/clock'
import { SYNC_WORKER_FAILED_CHANNEL, SYNC_WORKER_READY_CHANNEL, SYNC_WORKER_SHUTDOWN_CHANNEL } from '../../core/sync-worker-channels'
import { type FakeDocument, FakeWindow } from '../../platform/fake-document'
import { Ipc } from '../../platform/main/ipc'
import { drainSyncWorker } from './drain'
import type { SyncWorkerWindow } from './sync-worker-process'
import { WorkoutStartCoordinator } from './workout-start-coordinator'

const { Simple, SyncAcquireWorkoutStart, SyncReleaseWorkoutStart, SyncExecuteFull, ArchiveUpload, BleTapeUpload, RideIsLoaded } =
  MessageType
const stopped = 'error: Sync worker stopped before completing the request'

let clock: TestClock
let ipc: Ipc
let bus: MainMessageBus
let coordinator: WorkoutStartCoordinator
const log = vi.fn()

beforeEach(() => {
  log.mockClear()
  clock = new TestClock()
  ipc = new Ipc()
  bus = new MainMessageBus(ipc, clock)
  coordinator = new WorkoutStartCoordinator(bus, ipc, { log } as any, clock)
})

function openWorker() {
  const window = new FakeWindow(ipc, 'sync')
  const events: EventEmitter = window
  const loads: number[] = []
  const heard: string[] = []
  const worker = {
    window,
    /** Times in seconds at which the sync worker's page was loaded. */
    loads,
    /** Types of the messages that the sync worker has received. */
    heard,
    answers: true,
    load() {
      loads.push(clock.now() / 1000)
      const document = window.reload()
      const end = new DocumentMessageBus(document.machine, clock)
      for (const type of [SyncExecuteFull, SyncAcquireWorkoutStart, SyncReleaseWorkoutStart, ArchiveUpload, BleTapeUpload])
        end.subscribe(type, (_, reply) => {
          heard.push(type)
          if (worker.answers) reply?.({ type: Simple, message: 'success' })
        })
      events.emit('document', document)
    },
    ready: () => window.document.machine.send(SYNC_WORKER_READY_CHANNEL),
    fail: () => window.document.machine.send(SYNC_WORKER_FAILED_CHANNEL),
    crash: () => window.document.end(),
    close() {
      events.emit('closing')
      window.document.end()
      events.emit('closed')
    },
  }
  bus.attach(window)
  coordinator.attach(Object.assign(window, { load: worker.load }) as unknown as SyncWorkerWindow & FakeWindow)
  return worker
}

function openPage() {
  const window = new FakeWindow(ipc)
  bus.attach(window)
  const page = new DocumentMessageBus(window.document.machine, clock)
  /** Sends a request to the sync worker. The returned array is empty until the answer comes, and then contains its text. */
  const ask = (message: Message) => {
    const answer: string[] = []
    page.publish(message, { wait: { timeout: 1000 } }).then(
      (reply) => answer.push((reply as Message<'simple'>).message),
      () => {},
    )
    return answer
  }
  return { document: window.document, publish: (message: Message) => void page.publish(message), ask }
}

/** Waits until the answers that are on their way have arrived. */
const settled = () => new Promise((resolve) => setImmediate(resolve))

test('a worker that crashes restarts at once, then after 5 and after 30 seconds, and then stays down', async () => {
  const worker = openWorker()
  for (let crash = 0; crash < 4; crash++) {
    worker.ready()
    worker.crash()
    clock.pass(40_000)
  }
  expect({ loads: worker.loads, logCalls: log.mock.calls }).toEqual({
    loads: [0, 0, 45, 110],
    logCalls: [['Sync renderer restart limit reached']],
  })
})

test('a worker that has run for a minute may crash as often as a new one', () => {
  const worker = openWorker()
  for (const seconds of [0, 59, 60, 0]) {
    worker.ready()
    clock.pass(seconds * 1000)
    worker.crash()
    clock.pass(5_000)
  }
  expect(worker.loads).toEqual([0, 0, 69, 129, 139])
})

test('a worker that could not start is killed and restarted, and only its first report counts', () => {
  const worker = openWorker()
  const first = worker.window.document
  worker.fail()
  expect({ ended: first.ended, loads: worker.loads }).toEqual({ ended: true, loads: [0, 0] })
  worker.ready()
  worker.fail()
  expect(worker.window.document.ended).toBe(false)
  first.machine.send(SYNC_WORKER_FAILED_CHANNEL)
  expect(worker.loads).toHaveLength(2)
})

test('a worker gets waiting requests when it is ready, and after a crash synchronises all that it may have missed', async () => {
  const worker = openWorker()
  const noticesLost = vi.fn()
  bus.subscribe(MessageType.EntityNoticesLost, noticesLost)
  const answer = openPage().ask({ type: SyncExecuteFull })
  expect(worker.heard).toEqual([])
  worker.ready()
  expect(worker.heard.splice(0)).toEqual([SyncExecuteFull])
  await settled()
  expect(answer).toEqual(['success'])
  expect(noticesLost).not.toHaveBeenCalled()
  worker.crash()
  worker.ready()
  expect(worker.heard).toEqual([SyncExecuteFull, ArchiveUpload, BleTapeUpload])
  expect(noticesLost).toHaveBeenCalledOnce()
})

test('a worker that hangs does not keep a workout from starting, and restarts after the ride', async () => {
  const worker = openWorker()
  worker.ready()
  worker.answers = false
  const { ask, publish } = openPage()
  const ping = vi.spyOn(worker.window.document, 'ping')
  const sync = ask({ type: SyncExecuteFull })
  clock.pass(60_000)
  expect(ping).not.toHaveBeenCalled()

  const start = ask({ type: SyncAcquireWorkoutStart, holdId: 'a' })
  await settled()
  ping.mockReturnValue(new Promise(() => {}))
  clock.pass(1_000 + 4_999)
  await settled()
  expect({ pingCallsCount: ping.mock.calls.length, start }).toEqual({ pingCallsCount: 2, start: [] })
  clock.pass(1)
  await settled()
  expect({ start, sync }).toEqual({ start: ['success'], sync: [stopped] })
  expect(log).toHaveBeenCalledWith('Retiring sync renderer', { processId: 0, startupFailed: false })

  const ride = { type: RideIsLoaded, workoutId: 7, workoutName: 'Hills' } as const
  publish({ ...ride, workoutRecordId: 'r' })
  // Asks to end the sync worker's pause as soon as ride "s" has been loaded. Only ride "r" has been loaded so far, so the request has to
  // wait.
  const release = ask({ type: SyncReleaseWorkoutStart, holdId: 'a', completedRideId: 's' })
  await settled()
  expect(release).toEqual([])
  publish({ ...ride, workoutRecordId: 's' })
  await settled()
  expect({ release, loads: worker.loads }).toEqual({ release: ['success'], loads: [0] })
  publish({ ...ride, workoutRecordId: null })
  expect(worker.loads).toEqual([0, 66])
})

test('a workout start belongs to the document that has requested it, and ends with that document', async () => {
  const worker = openWorker()
  worker.ready()
  const owner = openPage()
  const other = openPage()
  const acquired = owner.ask({ type: SyncAcquireWorkoutStart, holdId: 'a' })
  const refused = [other.ask({ type: SyncAcquireWorkoutStart, holdId: 'a' }), other.ask({ type: SyncReleaseWorkoutStart, holdId: 'a' })]
  await settled()
  expect([acquired, ...refused]).toEqual([['success'], ...Array(2).fill(['error: Workout start belongs to another document'])])
  expect(worker.heard).toEqual([SyncAcquireWorkoutStart])
  owner.document.end()
  expect(worker.heard).toEqual([SyncAcquireWorkoutStart, SyncReleaseWorkoutStart])
  other.ask({ type: SyncAcquireWorkoutStart, holdId: 'a' })
  worker.crash()
  expect(worker.loads).toEqual([0])
  other.ask({ type: SyncReleaseWorkoutStart, holdId: 'a' })
  expect(worker.loads).toEqual([0, 0])
})

test('after a sign-out no worker restarts, and the next one starts when the last has closed, and catches up on requests that it missed', async () => {
  const first = openWorker()
  first.ready()
  first.answers = false
  const page = openPage()
  const answer = page.ask({ type: SyncExecuteFull })
  page.publish({ type: MessageType.RequestLogout })
  await settled()
  expect(answer).toEqual([stopped])
  const second = openWorker()
  page.ask({ type: SyncExecuteFull })
  expect(second.loads).toEqual([])
  first.close()
  expect([first.loads, second.loads]).toEqual([[0], [0]])
  second.ready()
  expect(second.heard).toEqual([SyncExecuteFull, ArchiveUpload, BleTapeUpload])
})

test.each<[string, (worker: FakeDocument, drain: ReturnType<typeof drainSyncWorker>) => void]>([
  ['drained', (worker) => worker.machine.send(SYNC_WORKER_SHUTDOWN_CHANNEL, { id: received[1]!.id, phase: 'drained' })],
  ['closed', (worker) => worker.end()],
  ['deadline', () => clock.pass(30_000)],
  ['cancelled', (_, drain) => drain.cancelWait()],
])('waiting for the worker to finish its jobs ends with "%s"', async (outcome, act) => {
  const window = new FakeWindow(ipc, 'sync')
  received = []
  window.document.machine.on(SYNC_WORKER_SHUTDOWN_CHANNEL, (message) => received.push(message))
  drainSyncWorker(window, ipc, clock).cancelWait()
  const drain = drainSyncWorker(window, ipc, clock)
  // The sync worker was asked twice to shut down. It answers only the first request here, so the second one must go on waiting.
  window.document.machine.send(SYNC_WORKER_SHUTDOWN_CHANNEL, { id: received[0]!.id, phase: 'drained' })
  clock.pass(29_999)
  act(window.document, drain)
  expect(await drain.ended).toBe(outcome)
  await settled()
  expect({ waiting: clock.waiting, listenerCount: window.document.listenerCount('ended') }).toEqual({ waiting: 0, listenerCount: 0 })
  expect(window.document.ended).toBe(outcome === 'closed' || outcome === 'deadline')
})
let received: { id: number }[]
