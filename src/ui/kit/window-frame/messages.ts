import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  somethingWentWrong: 'Something Went Wrong',
  anErrorHasOccurred: 'An error has occurred.',
  goBack: 'Go Back',
})
