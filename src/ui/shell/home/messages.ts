import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  ftp: 'FTP: {ftp} W',
  openedByLink: 'Opened by a link to {path}',
  devices: 'Devices',
  ride: 'Ride',
  logOut: 'Log Out',
})
