import { expect, test } from 'vitest'
import { WorkoutPlayerLoadAbandonedError } from '../../player/session/session-starter'
import { destinationAfterRide, type RideToLeave } from './destination'
import { isSameRide, mockRideAt, rideAt } from './ride-address'
import { RideLoader } from './ride-loader'

// These tests open a ride by its address in the player, and leave it.

const guid = 'A1b2c3d4-0000-4000-8000-123456789abc'

test.each([
  ['17', '?plannedActivityId=p1&recommendationReason=32', { workoutId: 17, plannedActivityId: 'p1', recommendationReason: 32 }],
  ['17', '?recommendationReason=best', { workoutId: 17, plannedActivityId: null, recommendationReason: null }],
  [guid, '', { workoutRecordId: guid.toLowerCase() }],
  ['abc', '', undefined],
  ['group:{"workoutId":', '', undefined],
  ['group:{"workoutId":17,"id":"s"}', '', undefined],
  [
    'group:{"workoutId":17,"id":"s","roomId":"K7","plannedActivityIdToAssociate":"p1","recommendationReason":null}',
    '',
    { workoutId: 17, plannedActivityId: 'p1', recommendationReason: null, groupSessionInfo: { workoutId: 17, id: 's', roomId: 'K7' } },
  ],
])('the address /workoutplayer/%s%s names a ride', (id, search, ride) => {
  expect(rideAt(id, search)).toEqual(ride)
})

test('an address with another recommendation reason names another ride, one with another planned activity the same', () => {
  const at = (search: string) => rideAt('17', search)
  expect([at('?plannedActivityId=p2'), at('?recommendationReason=3'), rideAt(guid, '')].map((other) => isSameRide(at(''), other))).toEqual([
    true,
    false,
    false,
  ])
})

test.each([
  ['?adminComplete=true', { multiplier: 1, pauseGapSeconds: 0 }],
  ['?adminComplete=true&adminCompleteMultiplier=0&adminCompletePauseGapSeconds=5000', { multiplier: 1, pauseGapSeconds: 3600 }],
  ['?adminComplete=true&adminCompleteMultiplier=0.75&adminCompletePauseGapSeconds=abc', { multiplier: 0.75, pauseGapSeconds: 0 }],
  ['?adminComplete=yes', null],
])('a simulated ride requested by %s', (search, options) => {
  expect(mockRideAt(search)).toEqual(options)
})

test('of two quick changes only the last ride stays, and a ride that loads too late is disposed', async () => {
  const waiting: Record<string, (error?: Error) => void> = {}
  const disposed = [] as string[]
  const lines = [] as string[]
  const ride = (name: string) => ({ name, dispose: () => void disposed.push(name) })
  const start = ({ name }: { name: string }) =>
    new Promise<ReturnType<typeof ride>>((resolve, reject) => {
      waiting[name] = (error) => (error ? reject(error) : resolve(ride(name)))
    })
  const loader = new RideLoader(start, { logWithIndexing: (line) => void lines.push(String(line)) })
  const settle = () => new Promise((resolve) => setTimeout(resolve))

  loader.show({ name: 'first' })
  loader.show({ name: 'second' })
  loader.show({ name: 'third' })
  waiting.first!()
  await settle()
  waiting.third!()
  await settle()
  expect({ keys: Object.keys(waiting), controllerName: loader.controller?.name, disposed }).toEqual({
    keys: ['first', 'third'],
    controllerName: 'third',
    disposed: ['first'],
  })

  loader.show({ name: 'fourth' })
  waiting.fourth!(new Error('no such workout'))
  await settle()
  expect({ loadFailure: loader.loadFailure, controller: loader.controller, disposed }).toEqual({
    loadFailure: { error: new Error('no such workout') },
    controller: null,
    disposed: ['first', 'third'],
  })

  loader.show({ name: 'fifth' })
  loader.show(null)
  waiting.fifth!(new WorkoutPlayerLoadAbandonedError())
  await settle()
  expect({ loadFailure: loader.loadFailure, lines }).toEqual({ loadFailure: null, lines: [] })
})

const finished: RideToLeave = {
  rideGuid: 'a b',
  workoutId: 17,
  isRampTest: false,
  isEligibleForWebSurvey: false,
  lastScreen: '/workouts',
}

test.each<[string, Partial<RideToLeave>, string]>([
  ['to its day in the calendar', {}, '/webview/calendar?activityId=5'],
  ['to the calendar when the service doesn’t know it in time', { rideGuid: 'late' }, '/webview/calendar'],
  ['on with what new members are shown', { lastScreen: '/onboarding/ride' }, '/onboarding/ride'],
  ['to the calendar after a first ramp test', { lastScreen: '/onboarding/ride', isRampTest: true }, '/webview/calendar?activityId=5'],
  ['to the survey on the web', { isEligibleForWebSurvey: true }, '/webview/post-workout?workoutRecordGuid=a%20b&workoutId=17'],
])('a finished ride leads %s', async (_, changes, path) => {
  const waitForStatus = async (ride: string) => {
    if (ride === 'late') throw new Error('Timeout')
    return { id: 5 } as any
  }
  const around = { activities: { waitForStatus } as any, log: { logWithoutIndexing() {} } }
  expect(await destinationAfterRide({ ...finished, ...changes }, { ...around, online: { isOnline: true } })).toBe(path)
})

test('offline, leaving a ride doesn’t wait for the web service', async () => {
  const activities = { waitForStatus: () => new Promise<never>(() => {}) }
  const around = { activities, log: { logWithoutIndexing() {} }, online: { isOnline: false } }
  expect(await destinationAfterRide(finished, around)).toBe('/webview/calendar')
})
