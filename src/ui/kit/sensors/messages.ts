import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  heartRate: 'Heart Rate',
  watts: 'Watts',
  cadence: 'Cadence',
  speed: 'Speed',
  signal: 'Signal',
  kilometresPerHour: '{value} kph',
  milesPerHour: '{value} mph',
})
