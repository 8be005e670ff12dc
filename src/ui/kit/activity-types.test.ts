import { expect, test } from 'vitest'
import { ActivityType } from '../../enums/activity'
import { activityTypeDisplayName, activityTypeName, activityTypeNameLower } from './activity-types'

const { Cycling, Skiing, StandUpPaddleBoarding, Rest } = ActivityType
const unknownToUs = 99 as ActivityType

test.each([
  [activityTypeNameLower(StandUpPaddleBoarding)('title'), 'Paddle Board'],
  [activityTypeNameLower(Cycling)('cap-first'), 'Ride'],
  [activityTypeNameLower(unknownToUs)(), 'activity'],
  [activityTypeName(unknownToUs)(), 'Unknown'],
  [activityTypeDisplayName(unknownToUs), 'Other'],
  [activityTypeDisplayName(Rest), 'Rest Day'],
  [activityTypeDisplayName(Cycling, 'Cycling', 'EBikeRide'), 'E-Bike'],
  [activityTypeDisplayName(Skiing, 'Nordic', 'Backcountry'), 'Backcountry'],
  [activityTypeDisplayName(Skiing, 'Ski', 'Roller'), 'Nordic Ski'],
  [activityTypeDisplayName(Skiing), 'Ski'],
])('%s', (name, expected) => {
  expect(name).toBe(expected)
})
