import { expect, test } from 'vitest'
import { TestClock } from './clock'
import { throttled } from './throttle'

test('A burst of calls runs the first at once and the latest at the end of each period', () => {
  const clock = new TestClock()
  const calls: string[] = []
  const call = throttled((value: string) => calls.push(`${clock.now()} ${value}`), 16, clock)
  for (const value of ['a', 'b', 'c']) call(value)
  clock.pass(10)
  call('d')
  clock.pass(30)
  call('e')
  clock.pass(1000)
  call('f')
  call('dropped')
  call.cancel()
  clock.pass(1000)
  expect(calls).toEqual(['0 a', '16 d', '40 e', '1040 f'])
})
