import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  close: 'Close',
  newFtp: 'New Suggested FTP',
  currentFtp: 'Current FTP',
  discard: 'Discard',
  accept: 'Accept',
})
