import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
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
})
