import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  erg: 'ERG',
  resistance: 'Resistance',
  standard: 'Standard',
  resistanceOf: 'Resistance {percent}%',
  levelOf: { text: 'Level {level}', context: "of the trainer's resistance" },
  nextInterval: 'Next interval',
})
