import { defineMessages } from '../../../../members/locale/catalog'

export const messages = defineMessages({
  select: 'Select',
  noOptions: 'No options',
  startTime: 'Start Time',
  selectStartTime: 'Select Start Time',
  invalidTime: 'Invalid Time',
})
