import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Power } from './power'
import type { WindowState } from './window'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function page(state: WindowState) {
  const page = { state, user: 'active', asked: [] as string[], evaluate: async (code: string) => answer(code) }
  const answer = (code: string) => {
    if (code.includes('IdleDetector')) return page.user
    page.asked.push(code.includes('request') ? 'hold' : 'release')
  }
  return page
}

test('the computer and its display are kept awake until every caller of `keepAwake` has released them', async () => {
  const shown = page('normal')
  const hidden = page('minimized')
  const system: string[] = []
  const power = new Power(
    () => [shown, hidden],
    () => {
      system.push('hold')
      return () => system.push('release')
    },
  )
  power.start()
  const ride = power.keepAwake()
  const update = power.keepAwake()
  ride()
  ride()
  hidden.state = 'maximized'
  await vi.advanceTimersByTimeAsync(5000)
  update()
  await vi.advanceTimersByTimeAsync(10_000)
  expect([system, shown.asked, hidden.asked]).toEqual([
    ['hold', 'release'],
    ['hold', 'hold', 'hold', 'release'],
    ['hold', 'release'],
  ])
})

test('idle time counts from the last input, and starts again after the computer has slept', async () => {
  const window = page('normal')
  const withoutScreen = { state: 'hidden' as const, evaluate: () => Promise.reject(new Error('IdleDetector is not defined')) }
  const power = new Power(() => [withoutScreen, window])
  power.start()
  const idleAfter = async (seconds: number, user: string) => {
    window.user = user
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return power.idleSeconds()
  }
  expect([await idleAfter(60, 'active'), await idleAfter(5, 'idle'), await idleAfter(600, 'idle')]).toEqual([0, 60, 660])
  vi.setSystemTime(Date.now() + 8 * 3_600_000)
  expect([power.idleSeconds(), await idleAfter(5, 'idle'), await idleAfter(5, 'active')]).toEqual([660, 60, 0])
})
