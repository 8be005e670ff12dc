import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  resize: 'Resize',
})
