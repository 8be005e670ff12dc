/*
 * Checks that services are found by exact name, and that the provider lists then narrow the
 * result.
 */
import { expect, test } from 'vitest'
import {
  connectedActivityProviders,
  ExternalService,
  externalServiceByName,
  externalServiceDisplayName,
  workoutPushProviders,
} from './services'

test('Names of services become numbers; anything else is dropped', () => {
  // '6' is a reverse key of the compiled enumeration and 'toString' an inherited property. Neither
  // may count as a service.
  const names = ['Zwift', 'Strava', 'Garmin', '6', 'toString', 'garmin', 'Wahoo']
  const connected = connectedActivityProviders(names)
  expect(names.map(externalServiceByName)).toEqual([5, 1, 0, undefined, undefined, undefined, 6])
  // Strava has a number but isn't an activity provider.
  expect(connected).toEqual([ExternalService.Zwift, ExternalService.Garmin, ExternalService.Wahoo])
  expect(workoutPushProviders(connected)).toEqual([ExternalService.Garmin, ExternalService.Wahoo])
  expect([ExternalService.Zwift, ExternalService.Apple].map(externalServiceDisplayName)).toEqual(['Zwift', 'Unknown Provider'])
})
