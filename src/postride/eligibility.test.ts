/*
 * Checks postWorkoutEligibility by starting from a ride that qualifies and changing one input per
 * row, so each false row shows that this input alone rules out the web service's page.
 */
import { expect, test } from 'vitest'
import { FtpTestWorkouts } from '../domain/ftp'
import { postWorkoutEligibility, type RiddenWorkout } from './eligibility'

const ride: RiddenWorkout = {
  member: { id: 5, hasRole: () => true },
  workoutId: 7,
  rideGuid: 'ride',
  workout: { isWarmup: false },
  isIntroRide: false,
}

// A workout that's null leaves isWarmup null, which doesn't count as a warm-up, so the ride stays
// eligible.
test.each<[boolean, Partial<RiddenWorkout>]>([
  [true, {}],
  [true, { workout: null }],
  [false, { workout: { isWarmup: true } }],
  [false, { member: { id: 5, hasRole: () => false } }],
  [false, { member: null }],
  [false, { workoutId: null }],
  [false, { workoutId: FtpTestWorkouts.EightMinuteTest }],
  [false, { rideGuid: '' }],
  [false, { isIntroRide: true }],
])("whether the web service's own survey follows a ride: %s with %o", (isEligible, changes) => {
  expect(postWorkoutEligibility({ ...ride, ...changes }).isEligible).toBe(isEligible)
})
