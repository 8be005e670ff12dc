import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  weekFrom: '{from} to {to}',
  previousWeek: 'Previous Week',
  nextWeek: 'Next Week',
  today: 'Today',
  opening: 'Opening…',
  unknownItem: "This isn't on this computer, and GlimmerFenn couldn't fetch it.",

  duration: 'Duration',
  sets: 'Sets',
  tss: 'TSS',
  intensityFactor: 'IF',
  kilojoules: 'kJ(Cal)',
  normalizedPower: 'NP',
  distance: 'Distance',
  speed: 'Speed',
  pace: 'Pace',
  kilometres: 'km',
  miles: 'mi',
  metres: 'm',
  yards: 'yd',

  route: 'Route',
  zoomIn: 'Zoom In',
  zoomOut: 'Zoom Out',
})

export const deletions = defineMessages({
  ride: 'Workout Deleted from Calendar',
  rideFailed: 'An error occurred while deleting a workout from your calendar',
})

export const redDay = defineMessages({
  title: 'Warning',
  text: 'Your recent training stress is very high. This is a recommended rest day to prevent long-term fatigue.',
  gotIt: 'Got It!',
  loadAnyway: 'Load Anyway',
  learnMore: 'Learn More',
})

export const yellowDay = defineMessages({
  title: 'Caution',
  text: 'Your recent training stress is high. This is a recommended endurance day to reduce intensity.',
})
