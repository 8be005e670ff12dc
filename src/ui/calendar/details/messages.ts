import { PerceivedEffort as Effort } from '../../../domain/rides/survey/survey-elements'
import { RacePriority } from '../../../enums/calendar'
import { defineMessages } from '../../../members/locale/catalog'

export const unitNames = defineMessages({
  metres: 'meters',
  yards: 'yards',
  feet: 'feet',
  kilometres: 'km',
  miles: 'miles',
  kilometresPerHour: 'kph',
  milesPerHour: 'mph',
})

export const messages = defineMessages({
  myActivity: 'My {activity}',
  percentOfFtp: '{percent}% of FTP',
  details: 'Details',
  workoutDetails: 'Workout Details',
  inside: 'Inside',
  outside: 'Outside',
  group: 'Group',
  groupInfo: 'Group Info',
  alternates: 'Alternates',
  version: 'Where to Ride',
  views: 'Views',
  skipped: 'Skipped',
  planned: 'Planned',
  noRideData: 'No ride data',
  intervals: 'Intervals',
  associated: 'GlimmerFenn Workout',
  favorite: 'Favorite',
  fitnessAssessment: 'Fitness Assessment',
  aiDriven: 'GlimmerFenn AI-Driven Workout',
  aboutAiDriven: 'About GlimmerFenn AI-Driven Workouts',
  aiDrivenText: 'GlimmerFenn AI has determined that this is the optimal workout for you.',

  syncing: 'Syncing',
  synced: 'Synced',
  syncFailed: 'Sync Failed',

  completed: 'Completed:',
  scheduled: 'Scheduled:',
  keyBenefits: 'Key Benefits Include:',
  rpe: 'RPE:',
  surveyCompleted: 'Completed',
  howDidItFeel: 'How did this ride feel?',

  description: 'Description',
  goals: 'Goals',
  instructions: 'Instructions',
  rideBetween:
    'After a warm up, ride for {minutes, plural, one {# minute} other {# minutes}} between {low} - {high, plural, one {# watt} other {# watts}}.',
  hasInstructions: 'Yes, has workout instructions',
  hasNoInstructions: 'No, does not have workout instructions',
  rideNotes: 'Ride Notes',
  notes: 'Notes',
  powerBased: 'Power Based',
  rpeBased: 'RPE Based',
  pushNotice: 'Have a power meter? Now you can send outdoor workouts to your head unit.',
  setUpDevices: 'Set up devices for Outside Workouts',

  progressions: 'Progressions',
  progressionsText: 'This data is time relevant to when it was completed.',
  difficulty: 'Difficulty',
  primaryProgression: 'Primary Progression',
  secondaryProgressions: 'Secondary Progressions',

  workingSets: 'Working Sets',
  setsType: 'Type',
  sets: 'Sets',
  total: 'Total',
})

export const workingSetNames = defineMessages({
  upper: 'Upper Body Sets',
  lower: 'Lower Body Sets',
  full: 'Full Body Sets',
  core: 'Core Sets',
})

export const figureNames = defineMessages({
  duration: 'Duration',
  tss: 'TSS',
  intensityFactor: 'IF',
  kilojoules: 'kJ(Cal)',
  normalizedPower: 'NP',
  distance: 'Distance',
  speed: 'Speed',
  maxSpeed: 'Speed (Max)',
  power: 'Power',
  maxPower: 'Power (Max)',
  heartRate: 'HR',
  maxHeartRate: 'HR (Max)',
  cadence: 'Cadence',
  maxCadence: 'Cadence (Max)',
  grade: 'Avg. Grade',
  elevationGain: 'Elev. Gain',
})

export const effortNames = defineMessages({
  [Effort.Easy]: { text: 'Easy', context: 'answer: how a ride felt' },
  [Effort.Moderate]: { text: 'Moderate', context: 'answer: how a ride felt' },
  [Effort.Hard]: 'Hard',
  [Effort.VeryHard]: 'Very Hard',
  [Effort.MaximumEffort]: 'Maximum Effort',
  [Effort.Time]: 'Time Constraint',
  [Effort.Intensity]: 'Too Intense',
  [Effort.Fatigue]: 'Fatigued',
  [Effort.Nutrition]: 'Under-fueled',
  [Effort.Sleep]: 'Poor Sleep',
  [Effort.Stress]: 'Stressed/Unmotivated',
  [Effort.Sick]: 'Sick',
  [Effort.Injured]: 'Injured',
  [Effort.DeviceIssue]: 'Device issue',
  [Effort.Other]: { text: 'Other', context: 'answer: another reason' },
  [Effort.DidNotPass]: 'I Did Not Pass',
  [Effort.DidNotStruggle]: 'I Did Not Struggle',
  [Effort.TooEasy]: 'Too Easy',
})

export const outcomeNames = defineMessages({
  cutShort: 'Cut Short',
  struggle: 'Struggle',
  notStarted: 'Not Started',
  success: 'Success',
})

export const group = defineMessages({
  create: 'Create a Group Workout',
  createText: 'Ride with friends! Schedule your Group Workout and send an invite link for up to 10 others to join.',
  help: 'Need help? Learn more about<0>Group Workouts</0>.',
  inviteText: 'Invite others to join your Group Workout',
  invite: 'Invite Athletes',
  host: 'Host',
  attending: 'Attending',
  count: '{count} of 11',
})

export const footer = defineMessages({
  edit: 'Edit',
  delete: 'Delete',
  more: 'More',
  schedule: 'Schedule',
  load: 'Load Workout',
  analyze: 'Analyze Online',
  updateSurvey: 'Update Survey Response',
  resync: 'Re-sync Ride',
  download: 'Download',
  resume: 'Resume Ride',
  markComplete: 'Mark as Complete',
  markIncomplete: 'Mark as Incomplete',
  cancel: 'Cancel',
})

export const deleting = defineMessages({
  ride: 'Delete this Ride?',
  rideText: 'Are you sure you want to permanently delete this ride? This action cannot be undone.',
  activity: 'Delete this Activity?',
  activityText: 'Are you sure you want to delete this activity? This action cannot be undone.',
  repeating: 'Delete Repeating Event',
  toInside: 'Change Repeating Event to Inside Workout',
  toOutside: 'Change Repeating Event to Outside Workout',
  confirm: 'Confirm',
  delete: 'Delete',
})

export const push = defineMessages({
  toDevice: 'Push to Device',
  pushedToDevice: 'Pushed to Device',
  to: 'Push to {name}',
  pushedTo: 'Pushed to {name}',
  scheduledFor: 'Scheduled for <0>{names}</0>',
  syncedWith: 'Synced with <0>{names}</0>',
  sentTo: 'Pushed to <0>{names}</0>',
  setUpTitle: 'Set up Outdoor Workouts',
  addDevice: 'Add Device',
})

export const guide = defineMessages({
  title: 'Check Out Advanced Workout Analytics',
  text: 'View a full analysis of your workout on the GlimmerFenn web site.',
  checkItOut: 'Check It Out',
})

export const editMessages = defineMessages({
  editRide: 'Edit Ride',
  edit: 'Edit {activity}',
  notSaved: 'An error occured while saving your ride. Please try again.',
  activityName: 'Activity Name',
  name: 'Name',
  nameNeeded: 'Please enter a title',
  ftp: 'FTP',
  ftpTooLow: 'FTP must be greater than 1',
  ftpTooHigh: 'FTP must be less than 1000',
  race: 'Race',
  trainingStress: 'Training Stress',
  estimateScore: 'Set an estimated training stress score for this activity.',
  estimateEffort: 'Estimate TSS® by choosing intensity (RPE).',
  negativeStress: 'Stress Estimate value cannot be negative.',
  fromPlan: '*This estimate comes from the matched activity.',
  careerInclusion: 'Career Inclusion',
  include: 'Include this ride in your Power Records and GlimmerFenn AI.',
  ai: 'GlimmerFenn AI',
  tss: 'TSS®',
  powerRecords: 'Power Records',
  noPower: 'Activity has no power data',
  notes: 'Notes (Optional)',
  aboutWorkout: 'Write details about your workout',
  aboutEvent: 'Write details about your event',
  save: 'Save',
})

export const racePriorityTexts = defineMessages({
  [RacePriority.A]: 'A - Most important event',
  [RacePriority.B]: 'B - Event that supports goal event',
  [RacePriority.C]: 'C - More frequent, less important event',
  [RacePriority.None]: 'Not a race',
})

export const activityFigures = defineMessages({
  avgPace: 'Avg Pace',
  maxPace: 'Max Pace',
  avgSpeed: 'Avg Speed',
  maxSpeed: 'Max Speed',
  strokes: 'Stroke Avg',
  maxStrokes: 'Stroke Max',
})

export const activityMessages = defineMessages({
  associatedWith: 'Associated With',
  deleted: '{activity} Activity Deleted from Calendar',
  notDeleted: 'An error occurred while deleting an activity from your calendar',
})

export const surveyMessages = defineMessages({
  title: 'Post Workout Survey',
  update: 'Update Survey Response',
  tellUs: 'Tell us about your ride...',
  back: 'Back',
  cancel: 'Cancel',
  save: 'Save',
  notSaved: 'Your answer was not saved. Please try again.',
})
