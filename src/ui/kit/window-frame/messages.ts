import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  somethingWentWrong: 'Something Went Wrong',
  anErrorHasOccurred: 'An error has occurred.',
  goBack: 'Go Back',
  back: 'Back',
  outdoorVersionSelected: 'Outdoor Version Selected',
  minimize: 'Minimize',
  maximize: 'Maximize',
  close: 'Close',
})
