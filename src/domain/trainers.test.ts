import { DateTime } from 'luxon'
import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import { openTestContext } from './test-context'
import { TrainerService } from './trainers'

test('the power of a trainer follows its curve, and its maker is loaded on demand', async () => {
  const { db } = await openTestContext()
  const curve = { coefficientA: -60, coefficientB: 10, coefficientC: 0.1, coefficientD: 0.01 }
  const facts = { ...curve, description: null, sortOrder: 1, type: 1, updated: DateTime.utc(2024, 5, 1) }
  await db.trainers.saveBatch([
    { ...facts, id: 1, name: 'Acme', parentId: null },
    { ...facts, id: 2, name: 'Flow', parentId: 1 },
  ])
  const trainer = (await new TrainerService(db).get(2))!
  const mph = (speed: number) => trainer.powerAt(speed * 1.60934)
  expect([2.9, 4, 20, 60].map(mph)).toEqual([0, 0, 260, 1500])

  const makers: unknown[] = []
  const stop = autorun(() => makers.push(trainer.parent?.name))
  await vi.waitFor(() => expect(makers).toEqual([undefined, 'Acme']))
  stop()
})
