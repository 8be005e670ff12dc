import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  navigation: 'Navigation',
  gettingStarted: 'Getting Started',
  career: 'Career',
  health: 'Health',
  calendar: 'Calendar',
  aiWorkouts: 'AI Workouts',
  pedalpick: 'Pedalpick',
  byCategory: 'By Category',
  byZone: 'By Zone',
  browseWorkouts: 'Browse Workouts',
  groupWorkouts: 'Group Workouts',
  trainingPlans: 'Training Plans',
  devices: 'Devices',
  account: 'Account',
  settings: 'Settings',
  connections: 'Connections',
  membership: 'Membership',
  currentPage: 'Current page',
  forum: 'Forum',
  logOut: 'Log Out',
})
