import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  today: "Today's Workout",
  next: 'Next Workout',
  load: 'Load Workout',
  nothing: 'No planned activities.',
})
