import { setImmediate as turn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { LoadingStore } from './loading-store'

test('The window opens without parts that fail or take over a minute, and the log names them', async () => {
  const clock = new TestClock()
  const lines: string[] = []
  const part = (load: () => Promise<unknown>, loaded = false) => ({ load, loaded })
  const parts = { rides: part(async () => {}, true), series: part(async () => {}), workouts: part(() => new Promise(() => {})) }
  const store = new LoadingStore(parts, { logWithIndexing: (line: string) => void lines.push(line) } as never, clock)
  void store.load()
  await turn()
  expect(store.loading).toBe(true)
  clock.pass(60_000)
  await turn()
  expect(store.loading).toBe(false)
  expect(lines).toEqual([
    'The window opens without series, which failed to load',
    'The window opens without workouts, which takes too long',
  ])
})
