import { setImmediate as turn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { TestClock } from '../core/clock'
import { lockPageWhileRiding } from './page-lock'

test("the page holds a lock from the start of a ride until it's stored, even if another ride follows", async () => {
  let load!: (ride: { workoutRecordId: string | null }) => void
  let held = 0
  const request = async (_: string, __: object, work: () => Promise<void>) => {
    held++
    await work()
    held--
  }
  const clock = new TestClock()
  lockPageWhileRiding({ subscribe: (_: unknown, listener: any) => (load = listener) } as any, { request } as any, clock)
  const heldAfter = async (ride: string | null, minutes: number) => {
    load({ workoutRecordId: ride })
    clock.pass(60_000 * minutes)
    await turn()
    return held
  }
  expect([await heldAfter('one', 60), await heldAfter(null, 5), await heldAfter('two', 60), await heldAfter(null, 5)]).toEqual([1, 1, 1, 1])
  expect(await heldAfter(null, 5)).toBe(0)
})
