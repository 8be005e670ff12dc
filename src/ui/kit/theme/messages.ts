/*
 * Holds the built-in English texts and, under the same keys, the message ids that `strings.ts`
 * passes to `translate`. The English tables also serve there as the fallback for whatever a
 * translation leaves out, so a key must stay the same in both.
 */
import { englishZoneNames } from '../../../domain/progression/messages'
import { ProgressionId } from '../../../enums/progression'
import { defineMessages } from '../../../members/locale/catalog'

/** English texts that are built into the components of `ui/kit`. Those whose keys begin with "sr" are for screen readers only. */
export const english = {
  activity: 'Activity',
  bike: 'Bike',
  close: 'Close',
  duration: 'Duration',
  eBiking: 'E-Bike',
  fitnessAssessment: 'Fitness Assessment',
  golf: 'Golf',
  hiking: 'Hike',
  kayaking: 'Kayak',
  other: 'Other',
  outside: 'Outside',
  race: 'Race',
  ride: 'Ride',
  rowing: 'Row',
  run: 'Run',
  skiing: 'Ski',
  nordic: 'Nordic Ski',
  backcountry: 'Backcountry',
  snowboard: 'Snowboard',
  standUpPaddleBoarding: 'Standup Paddleboard',
  strengthTraining: 'Strength Training',
  swim: 'Swim',
  transition: 'Transition',
  walking: 'Walk',
  yoga: 'Yoga',
  srIntensityFactor: 'Intensity Factor',
  srHours: 'hours',
  srMinutes: 'minutes',
  srSeconds: 'seconds',
  srLoading: 'Loading',
  srPreviousMonth: 'Previous month',
  srNextMonth: 'Next month',
  srPreviousYear: 'Previous year',
  srNextYear: 'Next year',
  today: 'Today',
  srChooseDate: 'Choose date',
}

/**
 * The `Record` type makes the compiler demand a name for each `ProgressionId`. `Missing` comes
 * after the spread, so it wins over an entry with the same key.
 */
export const englishProgressionNames: Record<ProgressionId, string> = { ...englishZoneNames, [ProgressionId.Missing]: 'Missing' }

export const messages = defineMessages(english)
export const progressionMessages = defineMessages(englishProgressionNames)
