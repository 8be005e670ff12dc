import { ActivityType } from '../../enums/activity'
import { RecurType } from '../../enums/calendar'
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

export const associationMessages = defineMessages({
  noRide: 'No associated ride...',
  noActivity: 'No associated activity...',
  match: 'Match',
  change: 'Change Association',
  editOriginal: 'Edit Original',
  associateWith: 'Associate with:',
  unplannedRide: 'Mark as <0>unplanned ride</0>',
  unplannedActivity: 'Mark as <0>unplanned activity</0>',
  reassignTitle: 'Reassign ride?',
  reassignText: '{name} is already paired with another ride. Are you sure you want to reassign it?',
  reassign: 'Reassign',
  cancel: 'Cancel',
  estimatedDuration: 'Estimated Duration',
  estimatedTss: 'Estimated TSS',
  sets: 'Sets',
})

export const ruleMessages = defineMessages({
  startNeeded: 'Please enter a valid start date',
  tooEarly: 'Cannot plan this far in the past.',
  tooLate: 'Can only plan 2 years in the future',
  durationNeeded: 'Please enter a duration',
  invalidSets: 'Please enter sets between 0 and 100.',
})

export const planRuleMessages = defineMessages({
  startsTooEarly: "This plan starts before your {plan} ends. Plans shouldn't run concurrently.",
  endsTooLate: "This plan ends after {plan} starts. Plans shouldn't run concurrently.",
  raceInPlan: 'This event occurs during or after {plan}. Choose a different date or add this event to your existing plan.',
  restInPlan: "This event's rest week will occur during or after {plan}. Choose a different date or add this event to your existing plan.",
})

export const repeatMessages = defineMessages({
  repeating: 'Repeating',
  change: 'Change',
  scheduleRepeating: 'Schedule Repeating',
  repeatingEvery: 'Repeating Every',
  unit: 'Unit',
  repeatingEnds: 'Repeating Ends',
  endsOn: 'Ends On',
  timesToRepeat: 'Times to Repeat',
  cancel: 'Cancel',
  confirm: 'Confirm',
  save: 'Save',
  editRepeating: 'Edit Repeating Event',
  thisOnly: 'This activity only',
  thisAndFuture: 'This and future uncompleted activities',
})

export const repeatNames = defineMessages({
  [RecurType.NoRepeat]: 'Does Not Repeat',
  [RecurType.Daily]: 'Daily',
  [RecurType.Weekly]: 'Weekly',
  [RecurType.Monthly]: 'Monthly',
  [RecurType.Custom]: 'Custom',
})

export const repeatUnits = defineMessages({
  [RecurType.Daily]: 'Day(s)',
  [RecurType.Weekly]: 'Week(s)',
  [RecurType.Monthly]: 'Month(s)',
})

export const repeatEnds = defineMessages({
  never: 'Never',
  onDate: 'On Date',
  afterOccurrences: 'After',
})

export const intensityMessages = defineMessages({
  intensity: 'Intensity (Optional)',
  choose: 'Choose intensity...',
  custom: 'Custom',
  tss: 'TSS',
  estimatedTss: 'Estimated TSS',
  heartRateTss: 'HR TSS',
  enterTss: 'Enter your TSS',
})

/** Names for ratings of how hard an activity feels. */
export const effortNames = defineMessages({
  1: '1 (Recovery)',
  2: '2 (Easy)',
  3: '3 (Smooth)',
  4: '4 (Moderate)',
  5: '5 (Tempo)',
  6: '6 (Uncomfortable)',
  7: '7 (Hard)',
  8: '8 (Very Hard)',
  9: '9 (Race Pace)',
  10: '10 (All Out)',
})

export const scheduleMessages = defineMessages({
  editWorkout: 'Edit Workout',
  scheduleWorkout: 'Schedule Workout',
  name: 'Name',
  enterName: 'Enter a name',
  rideType: 'Type of Ride',
  date: 'Date',
  startTimeNeeded: 'Please select a start time.',
  addStartTime: 'Add Start Time',
  removeStartTime: 'Remove Start Time',
  makeRepeating: 'Make Repeating',
  removeRepeating: 'Remove Repeating',
  zone: 'Workout Zone',
  profile: 'Workout Profile',
  duration: 'Duration',
  save: 'Save',
  back: 'Back',
  addToCalendar: 'Add to Calendar',
  added: 'Workout Added to Calendar',
  viewOnCalendar: 'View on Calendar',
  notAdded: 'Failed to Add Workout to Calendar',
})

export const inviteMessages = defineMessages({
  title: 'Invite Athletes',
  twoWays: 'Two Ways to Invite',
  explanation: 'Send your friends a link, or tell them the code. They enter it in GlimmerFenn.',
  link: 'RSVP Link',
  copyLink: 'Copy Link',
  shareCode: 'Share Workout Code',
  copyCode: 'Copy Code',
  code: 'CODE',
  copied: 'Copied',
  close: 'Close',
})

export const activityFormMessages = defineMessages({
  titleNeeded: 'Please enter a title',
  negativeStress: 'Stress estimate value must be a positive value',
  negativeActualStress: 'Actual Stress estimate value must be a positive value',
  activityType: 'Activity Type',
  rideType: 'Type of Ride',
  meters: 'Distance, meters (optional)',
  yards: 'Distance, yards (optional)',
  enterDistance: 'Enter distance',
  durationRequired: 'Duration Required',
  notes: 'Notes (Optional)',
  aboutWorkout: 'Write details about your workout',
  editActivity: 'Edit Activity',
})

export const activityFormHeadings: Partial<Record<ActivityType, string>> = defineMessages({
  [ActivityType.Cycling]: 'Edit Bike Ride',
  [ActivityType.Running]: 'Edit Run',
  [ActivityType.Swimming]: 'Edit Swim',
  [ActivityType.Other]: 'Edit Other Activity',
  [ActivityType.Walking]: 'Edit Walk',
  [ActivityType.Hiking]: 'Edit Hike',
  [ActivityType.StrengthTraining]: 'Edit Strength Training',
  [ActivityType.Skiing]: 'Edit Ski',
  [ActivityType.Golf]: 'Edit Golf',
  [ActivityType.Rowing]: 'Edit Row',
  [ActivityType.Yoga]: 'Edit Yoga',
  [ActivityType.StandUpPaddleBoarding]: 'Edit Paddle Board',
  [ActivityType.Kayaking]: 'Edit Kayak',
})
