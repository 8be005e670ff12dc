/*
 * Checks the service for the member's zone levels on a test database: which rows it passes on as
 * valid, how it rounds them, and that a snapshot stays detached from its live model.
 */
import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { ProgressionId } from '../../enums/progression'
import { openTestContext } from '../test-context'
import { CyclingProgressionLevelService } from './levels'

vi.spyOn(console, 'debug').mockImplementation(() => {})

test("only levels of known zones are returned, and a snapshot doesn't change", async () => {
  const { db, signIn } = await openTestContext()
  const rows = db.cyclingProgressionLevels
  const moment = DateTime.utc(2024, 5, 1)
  const facts = { updated: moment, changed: moment, previousLevel: null, reason: 0, workoutRecordId: null, plannedActivityId: null }
  const level = (id: number, progressionLevel: number, memberId = 7) => ({ ...facts, id, memberId, progressionLevel })
  // Id 12 is no ProgressionId and must drop out; the last row repeats id 33 for member 8.
  await rows.repository.saveBatch([level(33, 3.04996), level(1001, 1), level(12, 5), level(33, 9.96, 8)])

  const levels = new CyclingProgressionLevelService(db)
  await levels.load()
  const valid = levels.getValidProgressionLevels()
  // 3.04996 must give 3.1, although rounding it straight to one decimal would give 3.0.
  expect(valid.map((one) => [one.id, one.roundedProgressionLevel])).toEqual([
    [ProgressionId.Endurance, 3.1],
    [ProgressionId.Missing, 1],
  ])
  const snapshot = valid[0]!.getSnapshot()
  await rows.save(level(33, 4))
  // The loaded model follows the save without another `load`, but not necessarily at once, hence
  // the polling.
  await vi.waitFor(() => expect(valid[0]?.progressionLevel).toBe(4))
  expect(snapshot).toEqual({ ...level(33, 3.04996), roundedProgressionLevel: 3.1 })

  signIn(8)
  await levels.load()
  expect(levels.entityList.map((one) => one.roundedProgressionLevel)).toEqual([10])
})
