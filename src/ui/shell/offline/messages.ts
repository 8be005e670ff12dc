import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  nothing: 'No planned activities.',
})
