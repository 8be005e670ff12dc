import { expect, test } from 'vitest'
import { demoMember } from '../../standins/web-service/seeds/members'
import { serviceForTests } from '../../standins/web-service/test-client'
import { WorkoutRecordsEndpoint } from './endpoints/rides'
import { ProgressionLevelLookup, WorkoutScoringLevelLookup } from './level-lookups'
import { clientFor } from './test-client'

const { running } = serviceForTests({ rides: { count: 1, minutes: 1 } })

test('The web service returns the levels of a workout and of a ride', async () => {
  const client = clientFor(running().url, demoMember.username, demoMember.password)
  const rides = new WorkoutRecordsEndpoint(client)
  const rideId = `${(await rides.getStubs()).models[0]!.id}`
  const levels = new ProgressionLevelLookup(client)
  const ofWorkout = await levels.getWorkoutLevel((await rides.get(rideId))!.WorkoutId)
  expect(ofWorkout.primary.level).toBeGreaterThan(0)
  expect(await levels.getRideLevel(rideId)).toEqual(ofWorkout)
  const { zones } = await new WorkoutScoringLevelLookup(client).getWorkoutScoringLevelsById(rideId)
  expect(zones).toMatchObject([{ progressionId: ofWorkout.primary.zone, targetLevel: ofWorkout.primary.level, isPrimary: true }])
})
