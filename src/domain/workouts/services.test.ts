import { DateTime } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { TestClock } from '../../core/clock'
import { EntityChangeManager } from '../../db/changes'
import {
  MemberWorkoutRepository,
  PartialWorkoutRepository,
  repositoryOf,
  WorkoutFavoriteRepository,
  WorkoutLevelViewRepository,
  WorkoutTranslationRepository,
} from '../../db/repositories'
import { workout, workoutLevel } from '../../db/tables/workouts'
import { createTestDatabase } from '../../db/test-database'
import { WorkoutType } from '../../enums/activity'
import { Locale } from '../../enums/member'
import { ProgressionId } from '../../enums/progression'
import { FtpTestWorkouts } from '../ftp'
import { MemberWorkoutService, PartialWorkoutService, WorkoutFavoriteService, WorkoutService } from './services'
import { workoutRow } from './test-workouts'
import { WorkoutTranslations } from './translations'
import { WorkoutLevelService } from './workout-levels'

vi.spyOn(console, 'debug').mockImplementation(() => {})

async function open() {
  const connection = await createTestDatabase()
  const bus = new MessageBus()
  const changes = new EntityChangeManager(bus, console.error)
  const credentials = observable({ memberId: 7 as number | null, isInitialized: true })
  const members = observable({ current: { id: 7, locale: Locale.German, hasRole: () => true } as any })
  const following = [bus, credentials, changes] as const
  const clock = new TestClock()
  const levelRows = new WorkoutLevelViewRepository(connection, changes)
  const levels = new WorkoutLevelService(levelRows, ...following, clock)
  const translationRows = new WorkoutTranslationRepository(connection, changes)
  const translations = new WorkoutTranslations(members, translationRows, changes)
  const workoutRows = new (repositoryOf(workout))(connection, changes)
  const workouts = new WorkoutService(workoutRows as any, ...following, members, translations, levels)
  const partialWorkouts = new PartialWorkoutService(new PartialWorkoutRepository(connection, changes), ...following, workouts, levels)
  const memberWorkoutRows = new MemberWorkoutRepository(connection, changes)
  const memberWorkouts = new MemberWorkoutService(memberWorkoutRows, ...following, workouts, partialWorkouts)
  const favoriteRows = new WorkoutFavoriteRepository(connection, changes, () => credentials.memberId)
  return {
    clock,
    credentials,
    levels,
    levelRows,
    translationRows,
    workoutRows,
    workouts,
    partialWorkouts,
    memberWorkoutRows,
    memberWorkouts,
    favoriteRows,
    favorites: new WorkoutFavoriteService(favoriteRows, ...following),
    tableOfLevels: new (repositoryOf(workoutLevel))(connection, changes),
  }
}

const level = (workoutId: number, tempo: number, threshold: number | null = null) => ({
  id: `level-${workoutId}`,
  workoutId,
  endurance: null,
  tempo,
  sweetSpot: null,
  threshold,
  vo2Max: null,
  anaerobic: null,
  primaryProgressionId: ProgressionId.Tempo,
  updated: DateTime.utc(2024, 5, 1),
})

test('the levels of many workouts are read at once, and again when they change', async () => {
  const { clock, credentials, levels, levelRows, tableOfLevels, partialWorkouts, workoutRows } = await open()
  const ids = Array.from({ length: 300 }, (_, id) => id + 1)
  await workoutRows.saveBatch(ids.map((id) => workoutRow(id)))
  await tableOfLevels.saveBatch([level(1, 4.5, 2), level(2, 6)])
  await partialWorkouts.load()
  const reads = vi.spyOn(levelRows, 'all')

  let seen: unknown
  const stop = autorun(() => {
    const all = partialWorkouts.entityList.map((one) => [one.progressionLevel, one.levels?.length])
    seen = all.slice(0, 3)
  })
  clock.pass(49)
  expect(reads).not.toHaveBeenCalled()
  clock.pass(1)
  const read = [
    [4.5, 2],
    [6, 1],
    [null, undefined],
  ]
  await vi.waitFor(() => expect(seen).toEqual(read))
  clock.pass(1000)
  await levels.loadPrimaryWorkoutLevels(1, 2, 3)
  expect(reads).toHaveBeenCalledTimes(2) // One for the primary levels, one for all of them.
  expect(levels.primaryLevelOf(1)).toBe(levels.levelsOf(1)?.find((one) => one.isPrimary))

  await tableOfLevels.save(level(3, 8))
  clock.pass(50)
  await vi.waitFor(() => expect(seen).toEqual([...read.slice(0, 2), [8, 1]]))

  levels.unloadService()
  expect(levels.hasLoadedPrimaryWorkoutId(1)).toBe(false)
  clock.pass(50)
  await vi.waitFor(() => expect(seen).toEqual([...read.slice(0, 2), [8, 1]]))
  stop()
  runInAction(() => (credentials.memberId = null))
  expect(await levels.fetch()).toEqual([])
})

test("a workout's texts come in the member's language once they are read", async () => {
  const { translationRows, workoutRows, workouts } = await open()
  await workoutRows.save(workoutRow(1, { goals: 'Endure' }))
  const texts = { alternateDescription: null, goals: null, textData: null, updated: DateTime.utc() }
  await translationRows.save({ ...texts, id: 1, locale: Locale.German, description: 'Auf Deutsch' })
  const found = vi.spyOn(translationRows, 'findLocale')
  const one = await workouts.get(1)
  const seen: unknown[] = []
  const stop = autorun(() => seen.push([one?.displayDescription, one?.displayGoals]))
  await vi.waitFor(() => expect(seen.at(-1)).toEqual(['Auf Deutsch', 'Endure']))
  expect([seen.length, found.mock.calls.length]).toEqual([2, 1])

  await translationRows.save({ ...texts, id: 1, locale: Locale.German, description: 'Neu', goals: 'Ausdauer' })
  await vi.waitFor(() => expect(seen.at(-1)).toEqual(['Neu', 'Ausdauer']))
  stop()
})

test("a member has their own workouts and favourites, and nobody else's", async () => {
  const { credentials, workoutRows, memberWorkoutRows, memberWorkouts, favorites, favoriteRows } = await open()
  await workoutRows.saveBatch([workoutRow(1), workoutRow(2, { type: WorkoutType.Outside }), workoutRow(FtpTestWorkouts.RampTest)])
  expect(await memberWorkouts.getRampTest()).toBeNull()
  const links = [1, 2, FtpTestWorkouts.RampTest].map((workoutId) => ({ memberId: 7, workoutId }))
  await memberWorkoutRows.saveBatch([...links, { memberId: 8, workoutId: 1 }])
  expect((await memberWorkouts.getRampTest())?.memberId).toBe(7)
  await memberWorkouts.load()
  await vi.waitFor(() => expect(memberWorkouts.workoutList.map((link) => link.workoutId)).toEqual([1, FtpTestWorkouts.RampTest]))

  await favorites.updateWorkoutFavorite(1, true)
  expect([favorites.isFavorite(1), favorites.isFavorite(2)]).toEqual([true, false])
  expect(await favoriteRows.find(1)).toMatchObject({ memberId: 7, value: true, isSynchronized: false })
  expect((await favorites.getOrCreate(2))?.value).toBe(false)
  vi.spyOn(favoriteRows, 'save').mockRejectedValueOnce(new Error('disk full'))
  await expect(favorites.updateWorkoutFavorite(1, false)).rejects.toThrow('disk full')
  expect(favorites.isFavorite(1)).toBe(true)

  const late = favorites.updateWorkoutFavorite(2, true)
  runInAction(() => (credentials.memberId = 8))
  await late
  expect([memberWorkouts.entityList, favorites.isFavorite(1), favorites.isFavorite(2)]).toEqual([[], false, false])
  await memberWorkouts.load()
  expect(memberWorkouts.entityList.map((link) => link.memberId)).toEqual([8])
})
