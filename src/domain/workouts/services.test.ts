import { expect, test, vi } from 'vitest'
import { WorkoutType } from '../../enums/activity'
import { FtpTestWorkouts } from '../ftp'
import { openTestContext } from '../test-context'
import { MemberWorkoutService, WorkoutFavoriteService } from './services'
import { workoutRow } from './test-workouts'

test('members see only their own workouts and favourites', async () => {
  const { db, signIn } = await openTestContext()
  const memberWorkouts = new MemberWorkoutService(db, { log() {} })
  const favorites = new WorkoutFavoriteService(db)
  await db.workouts.saveBatch([workoutRow(1), workoutRow(2, { type: WorkoutType.Outside }), workoutRow(FtpTestWorkouts.RampTest)])
  expect(await memberWorkouts.getRampTest()).toBeNull()
  const links = [1, 2, FtpTestWorkouts.RampTest].map((workoutId) => ({ memberId: 7, workoutId }))
  await db.memberWorkouts.saveBatch([...links, { memberId: 8, workoutId: 1 }])
  expect((await memberWorkouts.getRampTest())?.memberId).toBe(7)
  await memberWorkouts.load()
  await vi.waitFor(() => expect(memberWorkouts.workoutList.map((link) => link.workoutId)).toEqual([1, FtpTestWorkouts.RampTest]))
  expect((await memberWorkouts.findOrAddEntity({ memberId: 7, workoutId: 99 })).workout).toBeNull()

  await favorites.updateWorkoutFavorite(1, true)
  expect([favorites.isFavorite(1), favorites.isFavorite(2)]).toEqual([true, false])
  const { repository } = db.workoutFavorites
  expect(await repository.find(1)).toMatchObject({ memberId: 7, value: true, isSynchronized: false })
  // The member's new favourite workout was sent to the web service, but the window hasn't been notified yet.
  await repository.executeUpdateByKey({ isSynchronized: true }, 1, 7)
  await favorites.updateWorkoutFavorite(1, false)
  expect(await repository.find(1)).toMatchObject({ value: false, isSynchronized: false })
  await favorites.updateWorkoutFavorite(1, true)
  expect((await favorites.getOrCreate(2))?.value).toBe(false)
  vi.spyOn(repository, 'update').mockRejectedValueOnce(new Error('disk full'))
  const failing = favorites.updateWorkoutFavorite(1, false)
  expect(favorites.isFavorite(1)).toBe(false)
  await expect(failing).rejects.toThrow('disk full')
  expect(favorites.isFavorite(1)).toBe(true)

  const late = favorites.updateWorkoutFavorite(2, true)
  signIn(8)
  await late
  expect([favorites.isFavorite(1), favorites.isFavorite(2)]).toEqual([false, false])
  await memberWorkouts.load()
  expect(memberWorkouts.entityList.map((link) => link.memberId)).toEqual([8])
})
