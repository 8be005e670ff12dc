import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  pending: 'Adaptation Pending',
  restDay: 'Rest Day',
  recommendedRestDay: 'Recommended Rest Day',
  restReason: 'Your recent training stress is very high. This is a recommended rest day to prevent long-term fatigue.',
})
