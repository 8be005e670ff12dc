import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { openTestContext } from '../../domain/test-context'
import { CustomPlansStore } from './custom-plans'

test('a day has the style of its plan, and plans are fetched again after each full sync', async () => {
  const { db } = await openTestContext()
  const day = (date: number) => DateTime.utc(2024, 3, date)
  const phase = { memberId: 7, type: 0, volume: 0, customPlanId: 1, updated: day(1) }
  await db.customPlanPhase.upsertBatch([
    { ...phase, id: 1, start: day(1), end: day(10), planId: 1 },
    { ...phase, id: 2, start: day(11), end: day(20), planId: 252 },
  ])
  const memberPlans = [
    { start: day(1), end: day(20), adHocPlanId: null },
    { start: day(21), end: day(30), adHocPlanId: 253 },
  ]
  const plans = { memberPlans: memberPlans as never, refresh: vi.fn(async () => {}) }
  const sync = observable({ isFullSyncInProgress: true })
  const store = new CustomPlansStore(plans, db, sync)
  const styles = [10, 11, 30, 31].map(async (date) => (await store.styleOn(day(date))).isPolarized)
  expect(await Promise.all(styles)).toEqual([false, true, true, false])

  expect(plans.refresh).not.toHaveBeenCalled()
  runInAction(() => (sync.isFullSyncInProgress = false))
  expect(plans.refresh).toHaveBeenCalledOnce()
})
