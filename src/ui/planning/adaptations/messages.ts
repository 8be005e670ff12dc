import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  pending: 'Adaptation Pending',
  restDay: 'Rest Day',
  recommendedRestDay: 'Recommended Rest Day',

  overview: 'Adaptation Overview',
  overviewText: 'Based on your recent performance, we can adjust your upcoming workouts to maximize your training.',
  today: 'Today',
  skip: 'Skip These Adaptations',
  accept: 'Accept Adaptations',
  adapting: 'Adapting Plan',
  outdated: 'Uh Oh!',
  outdatedText: 'It looks like these adaptations are outdated, please restart the app to get the latest version of your training plan.',
  restart: 'Restart App',
})
