/*
 * Checks how queued tasks follow one another when they succeed, throw, reject, hang or are dropped
 * by disposal, and at the end what the player's logger writes for one second of a ride. The
 * timeout test moves a clock by hand instead of waiting. Tasks that hang are promises whose reject
 * function the test keeps, so the test decides when they end.
 */
import { expect, test, vi } from 'vitest'
import { TestClock } from '../core/clock'
import { PlayerLogger } from './player-logger'
import { SerialTaskQueue } from './serial-task-queue'

test('Tasks run one after the other, even if one fails', async () => {
  const events: unknown[] = []
  const queue = new SerialTaskQueue({
    onError(error: any) {
      events.push(error.message)
      // The handler fails as well, and the third task must run all the same.
      throw error
    },
  })
  queue.enqueue(async () => {
    events.push('first begins')
    // Gives up control in the middle of the task, so an overlapping task could get in between the
    // two events.
    await null
    events.push('first ends')
  })
  // This task throws synchronously and the next one returns a rejected promise; both errors must
  // reach `onError`.
  queue.enqueue(() => {
    throw new Error('second fails')
  })
  queue.enqueue(() => Promise.reject(new Error('third fails')))
  expect(await queue.flushed()).toBe('flushed')
  expect(events).toEqual(['first begins', 'first ends', 'second fails', 'third fails'])
  await queue.idle()
})

test('A task that takes too long delays the others only until its timeout', async () => {
  const clock = new TestClock()
  const onError = vi.fn()
  const queue = new SerialTaskQueue({ timeoutMs: 2000, onError }, clock)
  let failLate!: (error: Error) => void
  queue.enqueue(() => new Promise((_, reject) => (failLate = reject)))
  const next = vi.fn()
  queue.enqueue(next)
  // At 1999 ms the second task must still wait; one more millisecond reaches the limit of 2000 and
  // lets it start.
  clock.pass(1999)
  await null
  expect(next).not.toHaveBeenCalled()
  clock.pass(1)
  await queue.idle()
  failLate(new Error('too late to matter'))
  expect({ nextCallsCount: next.mock.calls.length, waiting: clock.waiting }).toEqual({ nextCallsCount: 1, waiting: 0 })
  expect(onError.mock.calls).toMatchObject([[{ name: 'SerialTaskTimeoutError', message: expect.stringContaining('the 2000 ms timeout') }]])
})

test('A disposed queue drops waiting tasks and reports "disposed"', async () => {
  const onError = vi.fn()
  const queue = new SerialTaskQueue({ onError })
  let end!: (error: Error) => void
  queue.enqueue(() => new Promise((_, reject) => (end = reject)))
  const never = vi.fn()
  queue.enqueue(never)
  // Both are requested before disposal because they end differently: `flushed` resolves to
  // "disposed" at once, while `idle` waits for the running task to end.
  const flushed = queue.flushed()
  const idle = queue.idle()
  queue.dispose()
  queue.enqueue(never)
  expect(await flushed).toBe('disposed')
  expect(await queue.flushed()).toBe('disposed')
  end(new Error('nobody listens any more'))
  await idle
  expect([never, onError].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
})

test('A line of the log for each second', () => {
  const log = vi.fn()
  const logger = new PlayerLogger({ log, logWithIndexing: log, logWithoutIndexing: log })
  const second = { ticks: 75, cadence: 90.6, heartRate: null, power: 201.9, speed: 31.27, targetPower: 200 }
  // 75 ticks become 01:15, and fractions are cut off rather than rounded: 90.6 gives 90 and 201.9
  // gives 201. A missing heart rate is written as null.
  logger.logTickData(second, 'match')
  logger.enableLogging = false
  logger.logTickData(second, 'match')
  expect(log.mock.calls).toEqual([['Player[01:15]\tCadence: 90\tHR: null\tPower: 201\tSpeed: 31\tTarget Power: 200\tmatch']])
})
