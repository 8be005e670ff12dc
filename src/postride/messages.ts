/*
 * Defines the headings for the questions after a ride, about missed targets, rides that ended
 * early and how the effort felt.
 */
import { defineMessages } from '../members/locale/catalog'

/**
 * Two headings have a second wording under the same name plus Other. Apostrophes differ between
 * texts, ’ in some and ' in others, so a search must use the right one.
 */
export const headings = defineMessages({
  pushedThrough: 'Nice job on pushing through!',
  missedTargets: "What kept you from hitting all of this workout's power targets?",
  challengingOutside: 'Help us understand the primary reason why today’s ride was challenging.',
  challengingOutsideOther: "What's the primary reason today's ride was challenging?",
  endedEarly: 'It looks like you ended today’s workout early.',
  whyEarly: 'Please choose the option that best explains why you cut the workout short.',
  whyEarlyOther: 'Why did you decide to cut short this workout today?',
  effort: 'How did this effort feel?',
  structuredPart: 'How did the structured part of this ride feel?',
  wholeRide: 'How did this ride feel?',
  workCompleted: 'Choose the option that describes how the work you completed felt overall.',
})
