/*
 * The two lines that `InstallFinishingScreen` chooses between by its `type`.
 */
import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  install: 'Completing GlimmerFenn Install',
  update: 'Completing GlimmerFenn Update',
})
