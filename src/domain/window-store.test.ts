import { autorun, observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { EntityChangeManager } from '../db/changes'
import { createTestDatabase } from '../db/test-database'
import { WorkoutType } from '../enums/activity'
import { Locale } from '../enums/member'
import { AppDbContext } from '../planning/context'
import { MemberWorkoutStore, WorkoutStore } from './workouts/stores'
import { workoutRow } from './workouts/test-workouts'

async function open() {
  const connection = await createTestDatabase()
  const bus = new MessageBus()
  const members = observable({ current: { id: 7, locale: Locale.English } as { id: number; locale: Locale } | null })
  const db = new AppDbContext(connection, members, new EntityChangeManager(bus, console.error), {} as any, {
    selectedLanguage: Locale.English,
  })
  const workouts = new WorkoutStore(db, members, bus, { find: () => null })
  const memberWorkouts = new MemberWorkoutStore(db, members, bus, workouts)
  const reads = vi.spyOn(connection, 'repositoryReadStatement')
  return {
    db,
    members,
    workouts,
    memberWorkouts,
    reads,
    signIn: (current: typeof members.current) => runInAction(() => (members.current = current)),
  }
}

test('a store answers at once, and again when it has read what was asked for', async () => {
  const { db, workouts, reads } = await open()
  await db.workouts.saveBatch([workoutRow(1), workoutRow(2)])
  const seen: unknown[] = []
  const stop = autorun(() => seen.push(workouts.getOrFetch(1)?.name))
  const [one, same] = await Promise.all([workouts.fetchById(1), workouts.fetchById(1)])
  expect([one?.name, one === same, await workouts.fetchById(3)]).toEqual(['W1', true, null])
  expect([seen, reads.mock.calls.length]).toEqual([[undefined, 'W1'], 2])

  // It keeps up with what it holds, and with no more until somebody wants all.
  await db.workouts.update({ id: 1, name: 'Baxter' })
  await vi.waitFor(() => expect(seen.at(-1)).toBe('Baxter'))
  await db.workouts.save(workoutRow(4))
  expect(workouts.entityList).toEqual([one])
  await workouts.load()
  expect([workouts.loaded, workouts.entityList.length, workouts.get(1) === one]).toEqual([true, 3, true])
  reads.mockClear()
  expect([workouts.getOrFetch(9), reads.mock.calls.length]).toEqual([null, 0])
  stop()
})

test('a burst of changes is read in parts of 500, and deleted rows go', async () => {
  const { db, workouts, reads } = await open()
  await workouts.load()
  reads.mockClear()
  await db.workouts.saveBatch(Array.from({ length: 1200 }, (_, id) => workoutRow(id)))
  await vi.waitFor(() => expect(workouts.entityList).toHaveLength(1200))
  expect(reads.mock.calls.map(([, values]) => JSON.parse(values![0] as string).length)).toEqual([500, 500, 200])
  await db.workouts.deleteByIdBatch([1, 2])
  expect([workouts.get(1), workouts.entityList.length]).toEqual([null, 1198])
  workouts.dispose()
  await db.workouts.deleteById(3)
  await workouts.load()
  expect(workouts.get(3)).not.toBeNull()
})

test('a list that asks for each of its rows gets them together', async () => {
  const { db, memberWorkouts } = await open()
  const ids = Array.from({ length: 1200 }, (_, id) => id)
  await db.workouts.saveBatch(ids.map((id) => workoutRow(id)))
  await db.memberWorkouts.saveBatch(ids.map((id) => ({ id, memberId: 7, workoutId: id })))
  await memberWorkouts.load()
  const seen: number[] = []
  const stop = autorun(() => seen.push(memberWorkouts.workoutList.length))
  await vi.waitFor(() => expect(seen).toEqual([0, 500, 1000, 1200]))
  stop()
})

test('a change that fails to be read waits for the next one, and one during a load is not lost', async () => {
  const { db, workouts, reads } = await open()
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  await db.workouts.save(workoutRow(1))
  const loading = workouts.load()
  await db.workouts.update({ id: 1, name: 'Changed' })
  await loading
  await vi.waitFor(() => expect(workouts.get(1)?.name).toBe('Changed'))

  reads.mockRejectedValueOnce(new Error('busy'))
  await db.workouts.save(workoutRow(2))
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('Failed to refresh workouts after an entity change', new Error('busy')))
  await db.workouts.save(workoutRow(3))
  await vi.waitFor(() => expect(workouts.entityList).toHaveLength(3))
  error.mockRestore()
})

test('each member finds their own workouts, and never what was read for another', async () => {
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
  await vi.waitFor(() => expect(memberWorkouts.forWorkout(99)?.id).toBe(1))
  expect(memberWorkouts.forWorkout(1)).toBeNull()

  const late = memberWorkouts.reload()
  signIn({ id: 8, locale: Locale.English })
  await Promise.all([late, memberWorkouts.load()])
  expect(memberWorkouts.entityList.map((row) => row.id)).toEqual([4])
  signIn(null)
  await memberWorkouts.load()
  expect([memberWorkouts.loaded, memberWorkouts.entitiesCount, await memberWorkouts.fetchById(4)]).toEqual([false, 0, null])
})
