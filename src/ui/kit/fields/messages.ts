import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  copy: 'Copy',
  paste: 'Paste',
  copyAndPaste: 'Copy and paste',
  select: 'Select',
  noOptions: 'No options',
  startTime: 'Start Time',
  selectStartTime: 'Select Start Time',
  invalidTime: 'Invalid Time',
  decrease: 'Decrease {title}',
  increase: 'Increase {title}',
})
