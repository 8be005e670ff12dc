import { expect, test, vi } from 'vitest'
import { awaitWithTimeout, TestClock } from '../../core/clock'
import { delay, memoizeAsync, runSerializedByKey, startJitteredTimer } from './timing'

test('calls with one key run one after the other, and a call that hangs delays the next for 15 seconds', async () => {
  const clock = new TestClock()
  const events: string[] = []
  const run = (key: string, name: string, work: Promise<unknown>) =>
    runSerializedByKey(
      key,
      async () => {
        events.push(name)
        await work
      },
      { clock },
    )
  const failing = run('a', 'failing', Promise.reject(new Error('disk')))
  const hanging = run('a', 'hanging', new Promise(() => {}))
  const other = run('b', 'other', Promise.resolve())
  await expect(failing).rejects.toThrow('disk')
  await other
  const last = run('a', 'last', Promise.resolve())
  clock.pass(14_999)
  await Promise.resolve()
  expect(events).toEqual(['failing', 'other', 'hanging'])
  clock.pass(1)
  await last
  expect(events.at(-1)).toBe('last')
  void hanging
})

test('a call that waits for several others with its key still has its turn alone', async () => {
  const clock = new TestClock()
  let running = 0
  const work = async () => {
    running++
    await delay(10_000, clock)
    return running--
  }
  const calls = [1, 2, 3, 4].map(() => runSerializedByKey('slow', work, { clock }))
  for (const call of calls) {
    await vi.waitFor(() => expect(running).toBe(1))
    clock.pass(10_000)
    expect(await call).toBe(1)
  }
})

test('a wait ends with its promise or after the timeout', async () => {
  const clock = new TestClock()
  const waits = [awaitWithTimeout(Promise.reject(new Error('at once')), 10, clock), awaitWithTimeout(delay(20, clock), 10, clock)]
  await waits[0]
  clock.pass(10)
  expect(await Promise.all(waits)).toEqual([true, false])
  expect(clock.waiting).toBe(1)
})

test("a repeated action keeps its interval until it's stopped or fails", async () => {
  const clock = new TestClock()
  const times: number[] = []
  const jitter = [0, 1].values()
  const stop = startJitteredTimer(() => times.push(clock.now()), 100, 10, { clock, random: () => jitter.next().value ?? 0.5 })
  for (let step = 0; step < 30; step++) {
    clock.pass(10)
    await Promise.resolve()
  }
  expect(times).toEqual([90, 200, 300])
  stop()
  expect(clock.waiting).toBe(0)
})

test("all callers share one result, but a failure isn't cached", async () => {
  let calls = 0
  const once = memoizeAsync(async () => {
    if (++calls === 1) throw new Error('first')
    return calls
  })
  await expect(Promise.all([once(), once()])).rejects.toThrow('first')
  expect(await Promise.all([once(), once()])).toEqual([2, 2])
})
