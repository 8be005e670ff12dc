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
