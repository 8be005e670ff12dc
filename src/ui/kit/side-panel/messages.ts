/*
 * Texts for the side panel's buttons, shown through `translate`.
 */
import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  close: 'Close',
  collapse: 'Collapse',
  cancel: 'Cancel',
  delete: 'Delete',
})
