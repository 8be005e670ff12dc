import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  ftp: 'FTP: {ftp} W',
  offline: "Can't reach GlimmerFenn right now. Some features are unavailable until we reconnect.",
  openedByLink: 'Opened by a link to {path}',
  devices: 'Devices',
  logOut: 'Log Out',
})
