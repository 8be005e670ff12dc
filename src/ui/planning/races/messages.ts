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
  tooNear: 'Your A races should be at least 8 weeks apart.',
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

export const raceFormMessages = defineMessages({
  edit: 'Edit Event',
  add: 'Add Event',
  name: 'Name',
  schedule: { text: 'Schedule', context: 'heading: when a race takes place' },
  date: 'Date',
  eventType: 'Event Type',
  targetedDiscipline: 'Targeted Discipline',
  race: 'Race',
  details: 'Details',
  noMeters: '0 meters',
  noYards: '0 yards',
  eventName: 'Event Name',
  stages: 'Stages',
  deleteNamed: 'Delete {name}',
  legs: 'Triathlon',
  swim: 'Swim',
  bike: 'Bike',
  run: 'Run',
  valid: 'Complete',
  invalid: 'Incomplete',

  delete: 'Delete',
  back: 'Back',
  cancel: 'Cancel',
  next: 'Next',
  addStage: 'Add Stage',
  save: 'Save',
  submitNew: 'Add',

  missing: "The data of this race aren't on this computer yet.",
  fetch: 'Try Again',
})

export const discardMessages = defineMessages({
  deleteRace: 'Delete Stage Race?',
  deleteRaceText: 'Are you sure you want to delete this stage race? This action cannot be undone.',
  discardRace: 'Discard Stage Race?',
  discardRaceText: 'Are you sure you want to cancel adding this stage race? This cannot be undone.',
  discardStage: 'Discard Stage?',
  discardStageText: 'Are you sure you want to discard this stage? This cannot be undone.',
  delete: 'Delete',
  discard: 'Discard',
})
