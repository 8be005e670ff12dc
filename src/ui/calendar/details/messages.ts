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
})
