import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { PrimeEndpoint } from '../../api/endpoints/prime'
import { workoutTexts } from '../../db/seed/catalogue'
import { workoutRow } from '../../domain/workouts/test-workouts'
import { WorkoutDataRepository } from '../../domain/workouts/workout-data-repository'
import { deskForTests } from '../test-desk'
import { workoutLevels } from './definitions'
import { SyncCommand } from './sync-command'
import { TeamSyncCommand } from './teams'
import { PrimeWorkoutSyncCommand, WorkoutSyncCommand } from './workouts'

const { running, ask } = serviceForTests()
const { sync, sql, change, folder, startRun } = deskForTests(running)

const count = async (table: string, where = '1') => (await sql(`SELECT COUNT(*) AS rows FROM ${table} WHERE ${where}`))[0]!.rows

test('a new member sees the catalogue at once', async () => {
  const data = await new PrimeEndpoint((await startRun()).httpClient).get()
  expect(await sync((context) => new PrimeWorkoutSyncCommand(context), { data: { ...data, workouts: [] } })).toEqual([])
  expect(await count('MemberWorkout')).toBe(await count('Workout'))
})

test('a workout whose file is missing is fetched again', async () => {
  rmSync(join(folder(), 'Workouts/2101.txt'))
  await change("UPDATE Workout SET name = 'Lost' WHERE id = 2101")
  await sync((context) => new WorkoutSyncCommand(context))
  expect(await count('Workout', "name = 'Lost'")).toBe(0)
  const { container } = await startRun()
  expect(await container.get(WorkoutDataRepository).readData(2101)).toBe(workoutTexts.get(2101))
})

test('on a shared computer each member has their own workouts, and a workout is deleted with its last link', async () => {
  const { dbContext } = await startRun()
  await dbContext.workouts.saveBatch([workoutRow(1), workoutRow(2)])
  await change('INSERT INTO MemberWorkout (memberId, workoutId) VALUES (7, 1), (1001, 1), (1001, 2)')
  await sync((context) => new WorkoutSyncCommand(context))
  expect(await sql('SELECT memberId, workoutId FROM MemberWorkout WHERE workoutId < 3')).toEqual([{ memberId: 7, workoutId: 1 }])
  expect(await sql('SELECT id FROM Workout WHERE id < 3')).toEqual([{ id: 1 }])
})

test('on a shared computer the workouts of other members keep their levels', async () => {
  await change('INSERT INTO MemberWorkout (memberId, workoutId) VALUES (7, 31)')
  await change(
    "INSERT INTO WorkoutLevel (id, workoutId, updated) SELECT 'level-' || value, value, '2026-01-01T00:00:00Z' FROM json_each('[31, 32]')",
  )
  expect(await sync((context) => new SyncCommand(context, workoutLevels))).toEqual([])
  expect(await sql("SELECT workoutId FROM WorkoutLevel WHERE id LIKE 'level-%'")).toEqual([{ workoutId: 31 }])
})

test('a team has the workouts that the service lists for it now', async () => {
  const syncTeams = () => sync((context) => new TeamSyncCommand(context))
  await syncTeams()
  const workouts = await sql('SELECT * FROM TeamWorkout')
  expect(workouts).toHaveLength((await ask('GET v1/teams')).body[0].workouts.length)
  await change('UPDATE TeamWorkout SET workoutId = 9 WHERE workoutId = 2101')
  await change('INSERT INTO Team (id, name) VALUES (5, ?)', 'Dissolved')
  await change('INSERT INTO TeamMember (memberId, teamId) VALUES (1001, 5)')
  await syncTeams()
  expect(await sql('SELECT * FROM TeamWorkout ORDER BY workoutId')).toEqual(workouts)
  expect(await sql('SELECT teamId FROM TeamMember')).toEqual([{ teamId: 1 }])
  expect(await count('Team')).toBe(1)
})
