import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  failed: 'The calibration failed unexpectedly.',
  timedOut: 'Calibration attempt timed-out.',
})
