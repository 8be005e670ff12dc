import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { noteInternalActivity } from './internal-activity'

test('A member counts as active once a workout has been completed and the first sync is over', () => {
  const sync = observable({ isPrimeSyncComplete: false })
  const ride = { workoutId: 5 as number | null, isStable: true, isDeleted: false }
  const rides = observable({ entityList: [ride] })
  const addOrUpdate = vi.fn(async () => {})
  noteInternalActivity({ addOrUpdate }, rides, sync, { logWithIndexing() {} })
  const others = [
    { ...ride, workoutId: null },
    { ...ride, isStable: false },
    { ...ride, isDeleted: true },
  ]
  runInAction(() => (rides.entityList = others))
  runInAction(() => (sync.isPrimeSyncComplete = true))
  expect(addOrUpdate).not.toHaveBeenCalled()
  runInAction(() => (rides.entityList = [...others, ride]))
  expect(addOrUpdate.mock.calls).toEqual([['hasInternalActivity', true]])
})
