import { afterEach, expect, test, vi } from 'vitest'
import { watchSleep } from './sleep'

afterEach(() => vi.useRealTimers())

test('sleep is recognised by a jump of the uptime, and setting the clock has no effect', () => {
  vi.useFakeTimers()
  const woke = vi.fn()
  let seconds = 1000
  const end = watchSleep(woke, () => seconds)
  const wokenAfter = (pause: number) => {
    seconds += pause
    for (let look = 0; look < 4; look++) {
      seconds += 5
      vi.advanceTimersByTime(5000)
    }
    return woke.mock.calls.length
  }
  vi.setSystemTime(Date.now() + 3_600_000)
  expect([wokenAfter(0), wokenAfter(8), wokenAfter(60), wokenAfter(0)]).toEqual([0, 0, 1, 1])
  end()
  expect(wokenAfter(60)).toBe(1)
})
