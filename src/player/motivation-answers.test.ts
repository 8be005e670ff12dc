import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { createTestDatabase } from '../db/test-database'
import { motivationKey, storeWaitingMotivation } from './motivation-answers'
import { recordingIn, simpleCourse, TestPlayer } from './test-recording'

test("After a crash, each ride gets its own rider's answer about motivation, and answers without a ride stay", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'rides-'))
  try {
    const { services, rides, settings } = recordingIn(folder, await createTestDatabase())
    const answer = (id: string, memberId: number, value: unknown) =>
      settings.save({ id, memberId, value, updated: DateTime.utc(), isSynchronized: false })
    for (const [guid, id] of [
      ['ridden', 7],
      ['of-another-member', 8],
      ['without-an-answer', 7],
    ] as const) {
      const player = new TestPlayer(simpleCourse(), services, { guid, memberSnapshot: { id, ftp: 200, username: '' } })
      player.start()
      player.ticks(0, 4)
      player.dispose()
      await player.recording.flushed()
    }
    // Two of the rides were uploaded already. The one that now gets the rider's answer about motivation has to be uploaded again.
    for (const id of ['ridden', 'without-an-answer']) await rides.update({ id, isSynchronized: true })
    await answer(motivationKey('ridden'), 7, 4)
    await answer(motivationKey('of-another-member'), 8, 1)
    await answer(motivationKey('never-begun'), 7, 2)
    await answer('showMotivationSurvey', 7, true)

    await storeWaitingMotivation(settings, rides)
    expect((await rides.all({ orderBy: 'id' })).map(({ id, motivation, isSynchronized }) => [id, motivation, isSynchronized])).toEqual([
      ['of-another-member', 1, false],
      ['ridden', 4, false],
      ['without-an-answer', null, true],
    ])
    expect((await settings.all({ orderBy: 'id' })).map(({ id }) => id)).toEqual(['Motivation-never-begun', 'showMotivationSurvey'])
  } finally {
    rmSync(folder, { recursive: true })
  }
})
