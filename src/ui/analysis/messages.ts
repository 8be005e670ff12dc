import { defineMessages } from '../../members/locale/catalog'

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

export const levelMessages = defineMessages({
  workoutLevels: 'Workout Levels',
  currentLevel: 'Current Rider Level',
  workoutTarget: 'Workout Target',
  expectedIncrease: 'Expected Increase',
  completedWork: 'Completed Work',
  workoutLevel: 'Workout Level',
})
