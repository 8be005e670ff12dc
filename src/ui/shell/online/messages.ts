import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  noService: 'Connection Trouble',
  noServiceText: "Can't reach GlimmerFenn right now. Some features are unavailable until we reconnect.",
  noNetwork: 'Internet Connection Required',
  noNetworkText: 'Please connect to the internet to access this feature.',
  gotIt: 'Got it!',
  unavailable: 'Server Unavailable',
  learnMore: 'Learn More',
  unavailableTitle: 'Servers are Currently Unavailable',
  unavailableText:
    'It looks like our servers are currently experiencing delays. You can complete workouts and make changes to your account. Any activities or changes will sync when the connection is restored.',
  offline: 'Currently Offline',
  checkConnection: 'Please check your connection',
})
