/*
 * Defines the English texts for the analysis views, in groups that components import separately
 * and pass through `translate`. Names in braces are placeholders filled in by the caller, so a
 * renamed placeholder must change at its call sites too.
 */
import { defineMessages } from '../../members/locale/catalog'

/**
 * The space and the unit belong to the message, so callers supply only the figure: 5 in
 * `kilometres` reads "5 km".
 */
export const units = defineMessages({
  metres: '{value} m',
  feet: '{value} ft',
  yards: '{value} yd',
  kilometres: '{value} km',
  miles: '{value} mi',
  kilometresPerHour: '{value} kph',
  milesPerHour: '{value} mph',
  per100Metres: '{value} /100m',
  per100Yards: '{value} /100y',
  per500Metres: '{value} /500m',
  per500Yards: '{value} /500y',
  perKilometre: '{value} /km',
  perMile: '{value} /mi',
})

export const messages = defineMessages({
  time: 'Time',
  target: 'Target',
  targetFtp: 'Target FTP',
  intervalTime: 'Interval Time',
  power: 'Power',
  speed: 'Speed',
  pace: 'Pace',
  heartRate: 'HR',
  cadence: 'Cadence',
  strokeRate: 'Stroke Rate',
  elevation: 'Elevation',
  grade: 'Grade',
  distance: 'Distance',
})

/**
 * Headings and labels for the tables of intervals and laps. Some words also occur in `messages`,
 * but the groups are separate, so a change in one leaves the other as it is.
 */
export const tableMessages = defineMessages({
  intervals: 'Intervals',
  laps: 'Laps',
  title: 'Title',
  duration: 'Duration',
  normalizedPower: 'NP',
  power: 'Power',
  pace: 'Pace',
  heartRate: 'HR',
  cadence: 'Cadence',
  stroke: 'Stroke',
  distance: 'Distance',
  start: 'Start',
  end: 'End',
})

/**
 * `workoutTarget` has two uses: for a coming workout it labels the workout's level, for a ride the
 * level that was asked for.
 */
export const levelMessages = defineMessages({
  workoutLevels: 'Workout Levels',
  currentLevel: 'Current Rider Level',
  workoutTarget: 'Workout Target',
  expectedIncrease: 'Expected Increase',
  completedWork: 'Completed Work',
  workoutLevel: 'Workout Level',
})

export const alternateMessages = defineMessages({
  allDurations: 'All Durations',
  minutes: '{minutes} minutes',
  minutesOrMore: '{minutes}+ minutes',
  level: 'Level {level}',
  levels: 'Levels {from} - {to}',
  duration: 'Workout Duration',
  difficulty: 'Workout Difficulty',
  failed: 'Something went wrong, please try again.',
  tryAgain: 'Try Again',
  noneFound: 'No Alternates Found',
  noneOfDuration: 'No alternate workouts found. Try choosing a different duration.',
  noneOfDifficulty: "We can't find any good alternate workouts with this duration and difficulty.",
  tryOthers: 'Try a different duration or difficulty.',
  alternate: 'Workout Alternate',
  description: 'Description',
  goals: 'Goals',
  close: 'Close',
  schedule: 'Schedule',
  replace: 'Replace',
  open: 'Open',
  replaceRepeating: 'Replace Repeating Event',
  replaceThis: 'Replace This Ride?',
  replaceText: "Are you sure you want to replace your current workout? This action can't be undone.",
})

/**
 * `on` receives a date already written out in the display language, and is used only when the
 * workout isn't today's.
 */
export const nextWorkoutMessages = defineMessages({
  today: "Today's Workout",
  next: 'Next Workout',
  on: 'on {date}',
})
