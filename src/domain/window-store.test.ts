import { autorun } from 'mobx'
import { expect, test, vi } from 'vitest'
import { WorkoutType } from '../enums/activity'
import { openTestContext } from './test-context'
import { MemberWorkoutStore, WorkoutStore } from './workouts/stores'
import { workoutRow } from './workouts/test-workouts'

async function open() {
  const { connection, db, signIn } = await openTestContext()
  const read = connection.repositoryReadStatement.bind(connection)
  const reads = vi.spyOn(connection, 'repositoryReadStatement')
  return { db, read, reads, signIn, workouts: new WorkoutStore(db), memberWorkouts: new MemberWorkoutStore(db) }
}

test('a store returns what is loaded, and notifies observers when the rest is', async () => {
  const { db, workouts, reads } = await open()
  await db.workouts.saveBatch([workoutRow(1), workoutRow(2)])
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(workouts.getOrFetch(1)?.name))
  const [one, same] = await Promise.all([workouts.fetchById(1), workouts.fetchById(1)])
  expect([one?.name, one === same, reads.mock.calls.length, await workouts.fetchById(3)]).toEqual(['W1', true, 1, null])
  expect(seen).toEqual([undefined, 'W1'])

  await db.workouts.update({ id: 1, name: 'Baxter' })
  await vi.waitFor(() => expect(seen.at(-1)).toBe('Baxter'))
  // Workouts that are requested before they exist appear as soon as they are saved.
  await db.workouts.saveBatch([workoutRow(3), workoutRow(4)])
  expect({ workoutsName: workouts.get(3)?.name, workouts: workouts.get(4) }).toEqual({ workoutsName: 'W3', workouts: null })
  await workouts.load()
  expect([workouts.loaded, workouts.entityList.length, workouts.get(1) === one]).toEqual([true, 4, true])
  reads.mockClear()
  expect({ orFetch: workouts.getOrFetch(9), readsCallsCount: reads.mock.calls.length }).toEqual({ orFetch: null, readsCallsCount: 0 })
  stop()
})

test('many changes are read in batches of 500, and deleted rows disappear', async () => {
  const { db, workouts, reads } = await open()
  await workouts.load()
  reads.mockClear()
  await db.workouts.saveBatch(Array.from({ length: 1200 }, (_, id) => workoutRow(id)))
  expect(workouts.entityList).toHaveLength(1200)
  expect(reads.mock.calls.map(([, values]) => JSON.parse(values![0] as string).length)).toEqual([500, 500, 200])
  await db.workouts.deleteByIdBatch([1, 2])
  expect({ workouts: workouts.get(1), entityListCount: workouts.entityList.length }).toEqual({ workouts: null, entityListCount: 1198 })
})

test('a list that requests each of its rows gets them in a few queries', async () => {
  const { db, memberWorkouts } = await open()
  const ids = Array.from({ length: 1200 }, (_, id) => id)
  await db.workouts.repository.saveBatch(ids.map((id) => workoutRow(id)))
  await db.memberWorkouts.saveBatch(ids.map((id) => ({ id, memberId: 7, workoutId: id })))
  await memberWorkouts.load()
  const seen: number[] = []
  const stop = autorun(() => seen.push(memberWorkouts.workoutList.length))
  await vi.waitFor(() => expect(seen).toEqual([0, 500, 1000, 1200]))
  stop()
})

test("a change that can't be read is retried with the next one, and changes during a load aren't lost", async () => {
  const { db, workouts, read, reads } = await open()
  await db.workouts.saveBatch([workoutRow(1), workoutRow(9)])
  reads.mockImplementationOnce(async (...query) => {
    const rows = await read(...query)
    await Promise.all([db.workouts.update({ id: 1, name: 'Changed' }), db.workouts.deleteById(9)])
    return rows
  })
  await workouts.load()
  expect(workouts.entityList.map(({ name }) => name)).toEqual(['Changed'])

  reads.mockRejectedValueOnce(new Error('busy'))
  await db.workouts.save(workoutRow(2))
  expect(workouts.entityList).toHaveLength(1)
  await db.workouts.save(workoutRow(3))
  expect(workouts.entityList).toHaveLength(3)
})

test('members see only their own workouts', async () => {
  const { db, workouts, memberWorkouts, signIn } = await open()
  await db.workouts.saveBatch([
    workoutRow(1),
    workoutRow(2, { type: WorkoutType.Outside }),
    workoutRow(3, { type: WorkoutType.ActiveRecovery }),
  ])
  await db.memberWorkouts.saveBatch([1, 2, 3].map((workoutId) => ({ id: workoutId, memberId: 7, workoutId })))
  await db.memberWorkouts.save({ id: 4, memberId: 8, workoutId: 1 })
  await Promise.all([workouts.load(), memberWorkouts.load()])
  expect(memberWorkouts.workoutList.map((row) => row.id)).toEqual([1, 3])
  expect(memberWorkouts.recoveryWorkouts.map((row) => row.id)).toEqual([3])

  await db.memberWorkouts.update({ id: 1, workoutId: 99 })
  expect({ forWorkoutId: memberWorkouts.forWorkout(99)?.id, forWorkout: memberWorkouts.forWorkout(1) }).toEqual({
    forWorkoutId: 1,
    forWorkout: null,
  })

  signIn(8)
  expect(memberWorkouts.entityList).toEqual([])
  await memberWorkouts.load()
  expect(memberWorkouts.entityList.map((row) => row.id)).toEqual([4])
  signIn(null)
  await memberWorkouts.load()
  expect({
    loaded: memberWorkouts.loaded,
    entitiesCount: memberWorkouts.entitiesCount,
    fetchById: await memberWorkouts.fetchById(4),
  }).toEqual({ loaded: false, entitiesCount: 0, fetchById: null })
})
