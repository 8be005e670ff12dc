import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  saved: 'Saved',
  close: 'Close',
})
