import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  // Chart
  position: 'Position in Workout',
  backToRide: 'Back to Where You Stopped',
})
