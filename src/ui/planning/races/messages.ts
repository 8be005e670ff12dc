import { RacePriority } from '../../../enums/calendar'
import { defineMessages } from '../../../members/locale/catalog'

export const raceRuleMessages = defineMessages({
  titleNeeded: 'Please enter a title.',
  disciplineNeeded: 'Please select a discipline.',
  dateNeeded: 'Please enter a valid date.',
  startNeeded: 'Please enter a valid start date.',
  tooEarly: 'Cannot plan this far in the past.',
  inStartWeek: 'Events must be after the week of the plan start.',
  triathlonInStartWeek: 'Events must start a minimum of one week after your plan starts.',
  durationNeeded: 'Please enter a duration.',
})

export const raceFieldMessages = defineMessages({
  duration: 'Duration',
  durationEstimate: 'Duration estimate',
  actualDuration: 'Actual Duration',
  actualDurationEstimate: 'Actual Duration estimate',
  meters: 'Distance Meters (Optional)',
  yards: 'Distance Yards (Optional)',
  actualMeters: 'Actual Distance Meters (Optional)',
  actualYards: 'Actual Distance Yards (Optional)',
  notes: 'Notes (Optional)',
  aboutEvent: 'Write details about your event',
  actualNotes: 'Actual Description (Optional)',
  description: 'Description (Optional)',
})

export const disciplineMessages = defineMessages({
  choose: 'Please select a discipline',
})

export const racePriorities = defineMessages({
  [RacePriority.A]: 'A - Most important event',
  [RacePriority.B]: 'B - Event that supports goal event',
  [RacePriority.C]: 'C - More frequent, less important event',
})
