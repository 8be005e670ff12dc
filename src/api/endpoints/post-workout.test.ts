import { expect, test } from 'vitest'
import { demoMember } from '../../../standins/web-service/seeds/members'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { HttpError } from '../http/client'
import { clientFor } from '../test-client'
import { WorkoutRevealService } from './post-workout'

const { running } = serviceForTests()
/** With a client of its own, as one keeps its answers for a second. */
const getReveal = () => new WorkoutRevealService(clientFor(running().url, demoMember.username, demoMember.password)).getWorkoutReveal()

test('after a ride the service tells which workout it has chosen for a hidden one', async () => {
  expect(await getReveal()).toBeNull()
  running().set({ scene: 'reveal-workout' })
  expect(await getReveal()).toMatchObject({ revealData: { isPlannedActivityRevealed: false } })
  running().set({ fail: { status: 500, path: 'v1/post-workout' } })
  await expect(getReveal()).rejects.toThrow(HttpError)
})
