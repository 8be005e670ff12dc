import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  close: 'Close',
})
