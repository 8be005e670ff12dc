import { afterEach, expect, test, vi } from 'vitest'
import { watchSleep } from './sleep'

afterEach(() => vi.useRealTimers())

test('only a clock that jumped ahead means that the computer slept', () => {
  vi.useFakeTimers()
  const woke = vi.fn()
  const end = watchSleep(woke)
  const wokenAfter = (jump: number) => {
    vi.setSystemTime(Date.now() + jump)
    vi.advanceTimersByTime(20_000)
    return woke.mock.calls.length
  }
  expect([wokenAfter(0), wokenAfter(8000), wokenAfter(-3_600_000), wokenAfter(60_000), wokenAfter(0)]).toEqual([0, 0, 0, 1, 1])
  end()
  expect(wokenAfter(60_000)).toBe(1)
})
