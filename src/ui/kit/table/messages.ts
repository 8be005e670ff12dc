/*
 * Labels of the pager's arrow buttons, and the line beside them.
 */
import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  viewing: 'Viewing {page} of {pages}',
  previousPage: 'Previous Page',
  nextPage: 'Next Page',
})
