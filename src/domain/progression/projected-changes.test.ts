/*
 * Runs the service for projected level changes with a working settings service on a test database,
 * while the history and the sync call are mocks. One test follows a ride from no data through a
 * stored projection to the real change, which removes the projection. The other checks how a
 * projected level is corrected against the level before the ride. Each test calls `open` for its
 * own setup, since the mocks and the collected log lines keep state.
 */
import { expect, test, vi } from 'vitest'
import { ProgressionId } from '../../enums/progression'
import { MemberDbContext } from '../../members/context'
import { MemberSettingRepository } from '../../members/member-setting-repository'
import { MemberSettingService } from '../../members/member-settings'
import { openTestContext } from '../test-context'
import type { ProgressionLevelChange } from './history'
import { PostWorkoutProgressionLevelChangeService, type ProjectedProgressionChanges } from './projected-changes'

vi.spyOn(console, 'debug').mockImplementation(() => {})

const change = (progressionId: ProgressionId, fromProgressionLevel: number, toProgressionLevel: number | null): ProgressionLevelChange => ({
  progressionId,
  fromProgressionLevel,
  toProgressionLevel,
})

async function open() {
  const { connection, bus, changes, credentials, db } = await openTestContext()
  const rows = new MemberSettingRepository(connection, changes, () => credentials.memberId)
  const syncMemberSetting = vi.fn(async () => true)
  const settings = new MemberSettingService(new MemberDbContext(connection, changes, credentials, rows), rows, bus, { syncMemberSetting })
  await settings.load()
  // Null from both lookups means that no real change is known yet, so the service falls back to
  // the projection.
  const history = {
    getProgressionChange: vi.fn(async (): Promise<ProgressionLevelChange | null> => null),
    getSecondaryProgressionChanges: vi.fn(async (): Promise<ProgressionLevelChange[] | null> => null),
  }
  const lines: string[] = []
  const log: any = { logWithoutIndexing: (line: string) => lines.push(line) }
  const service = new PostWorkoutProgressionLevelChangeService(history, { memberSettingService: settings }, log)
  // Queries the table directly instead of asking the settings service, so the tests see what is
  // really stored.
  const stored = async () => (await db.memberSettings.query().select('id')).map(({ id }) => id)
  return { history, lines, service, stored, syncMemberSetting }
}

const initialLevels: any[] = [{ id: ProgressionId.Tempo, progressionLevel: 5.6 }]

test('the projected change of a ride is shown until the real one is stored', async () => {
  const { history, service, stored, syncMemberSetting } = await open()
  const primary = change(ProgressionId.Tempo, 5.6, 6.1)
  const secondary = [change(ProgressionId.Endurance, 3, 3.2)]
  expect(await service.getPrimaryChange('ride')).toBeNull()
  await service.setProjectedProgressionChanges('ride', [primary, secondary], initialLevels)
  expect({ primaryChange: await service.getPrimaryChange('ride'), secondaryChanges: await service.getSecondaryChanges('ride') }).toEqual({
    primaryChange: primary,
    secondaryChanges: secondary,
  })
  // An empty id returns null before the history is asked; 'other' gets as far as the settings and
  // finds no projection.
  expect([await service.getPrimaryChange(''), await service.getPrimaryChange('other')]).toEqual([null, null])
  expect(await stored()).toEqual(['progressionLevelProjections_ride'])

  const real = change(ProgressionId.Tempo, 5.6, 6)
  history.getProgressionChange.mockResolvedValue(real)
  expect(await service.getPrimaryChange('ride')).toEqual(real)
  expect(await stored()).toEqual([])
  // Both parts share one stored setting, so reading the real primary change has removed the
  // secondary projection too.
  expect(await service.getSecondaryChanges('ride')).toBeNull()
  expect(syncMemberSetting).not.toHaveBeenCalled()
})

// Only 5.2 is below 5.6 and gets raised. Null and 0 are falsy, so they skip the comparison and are
// stored as they are.
test.for([
  [5.2, 5.6],
  [5.6, 5.6],
  [null, null],
  [0, 0],
])('a projected level of %s becomes %s when it was 5.6 before', async ([projected, shown]) => {
  const { lines, service } = await open()
  const changes: ProjectedProgressionChanges = [change(ProgressionId.Tempo, 5.5, projected!), []]
  await service.setProjectedProgressionChanges('ride', changes, initialLevels)
  // The service replaces the first element in the caller's own array, so the correction shows up
  // here; the starting level 5.5 is kept.
  expect(changes[0]).toEqual(change(ProgressionId.Tempo, 5.5, shown!))
  expect(await service.getPrimaryChange('ride')).toEqual(changes[0])
  // Storing logs one line, and a correction logs another before it.
  expect(lines).toHaveLength(projected === shown ? 1 : 2)
})
