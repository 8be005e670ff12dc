import { RideType } from '../../enums/planning'
import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  adaptTitle: 'Adapt your Plan?',
  addTitle: 'Add Event to Plan?',
  adapt: "We're going to adapt your training plan to take this change into account.",
  extend: 'Would you like to extend your plan <0>{planName}</0> to include this event?',
  include: 'Would you like to include this event in your training plan <0>{planName}</0>?',
  currentEnd: 'Current End Date',
  newEnd: 'New End Date',
  yes: 'Yes',
  no: 'No',
  learnMore: 'Learn More',
})

export const rideTypeNames = defineMessages({
  [RideType.GFIndoor]: 'GlimmerFenn Inside',
  [RideType.GFOutdoor]: 'GlimmerFenn Outside',
  [RideType.GroupRide]: 'Group Ride',
  [RideType.SoloRide]: 'Solo Ride',
  [RideType.ZwiftRace]: 'Zwift Race',
})
