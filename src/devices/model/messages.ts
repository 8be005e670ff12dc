import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  erg: 'ERG',
  resistance: 'Resistance',
  standard: 'Standard',
  resistanceOf: 'Resistance {percent}%',
  levelOf: 'Level {level}',
  nextInterval: 'Next interval',
})
