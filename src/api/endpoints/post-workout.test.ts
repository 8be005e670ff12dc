import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { demoMember } from '../../../standins/web-service/seeds/members'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { HttpError } from '../http/client'
import { clientFor } from '../test-client'
import { WorkoutRevealService } from './post-workout'

const { running } = serviceForTests()
const demoClient = () => clientFor(running().url, demoMember.username, demoMember.password)
/** Uses a new HTTP client each time, because a client caches its answers for a second. */
const getReveal = () => new WorkoutRevealService(demoClient()).getWorkoutReveal()

test('After a ride, the service tells which workout it has chosen in place of a hidden one', async () => {
  const startDate = DateTime.utc().startOf('week')
  const input = { name: 'Spring', startDate, noGoalEvents: { end: startDate.plus({ weeks: 4 }) }, aEvents: [], defaultVolume: 1 }
  await demoClient().post('v2/planbuilder/custom-plan/', { input })
  expect(await getReveal()).toBeNull()
  running().set({ scene: 'reveal-workout' })
  expect(await getReveal()).toMatchObject({ revealData: { isPlannedActivityRevealed: false } })
  running().set({ fail: { status: 500, path: 'v1/post-workout' } })
  await expect(getReveal()).rejects.toThrow(HttpError)
})
