import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  noService: 'Connection Trouble',
  noServiceText: "Can't reach GlimmerFenn right now. Some features are unavailable until we reconnect.",
  noNetwork: 'Internet Connection Required',
  noNetworkText: 'Please connect to the internet to access this feature.',
  gotIt: 'Got it!',
})
