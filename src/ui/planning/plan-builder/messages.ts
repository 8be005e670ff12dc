import { defineMessages } from '../../../members/locale/catalog'

export const phaseMessages = defineMessages({
  week: 'Week {number} ({phase})',
  recovery: 'Recovery Week',
  base: 'Base Phase',
  build: 'Build Phase',
  specialty: 'Specialty Phase',
})

export const builderFaults = defineMessages({
  nameNeeded: 'Please enter a plan name at least one character long.',
  nameTooLong: 'Plan name cannot be more than 100 characters.',
  startNeeded: 'Please enter a valid start date.',
  startTooLate: 'Cannot start this far in the future.',
  startTooEarly: 'Cannot start this far in the past.',
  endNeeded: 'Please enter a valid end date.',
  endTooEarly: 'End date must be at least one week from today.',
  planTooLong: 'End date must be within 2 years of the start date.',
  endBeforeStart: "End date must be after the plan's start date.",
  endInStartWeek: "End date must be at least one week after the plan's start week.",
  goalNeeded:
    "Even if you don't have a specific event you are targeting, we recommend changing one of your races to an A Race. This will allow Plan Builder to bring you to peak fitness.",
  racesTooNear: 'A events must be 8 weeks apart.',
})

export const builderErrors = defineMessages({
  noStartDate: 'You must enter a valid start date.',
  goalInStartWeek: 'You cannot have an A event in the start week of your plan.',
  invalidDates: "There was an error in your plan's start/end dates.",
  notReached: 'A server error occurred. Please try again.',
})
