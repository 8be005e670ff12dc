import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  adaptTitle: 'Adapt your Plan?',
  addTitle: 'Add Event to Plan?',
  adapt: "We're going to adapt your training plan to take this change into account.",
  extend: 'Would you like to extend your plan <0>{planName}</0> to include this event?',
  include: 'Would you like to include this event in your training plan <0>{planName}</0>?',
  currentEnd: 'Current End Date',
  newEnd: 'New End Date',
  yes: 'Yes',
  no: 'No',
  learnMore: 'Learn More',
})
