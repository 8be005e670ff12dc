import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  copy: 'Copy',
  paste: 'Paste',
  copyAndPaste: 'Copy and paste',
  select: 'Select',
  noOptions: 'No options',
  /** Says how many options a list has. Only screen readers read this. */
  options: '{count, plural, one {# option available} other {# options available}}',
  startTime: 'Start Time',
  selectStartTime: 'Select Start Time',
  invalidTime: 'Invalid Time',
  decrease: 'Decrease {title}',
  increase: 'Increase {title}',
})
