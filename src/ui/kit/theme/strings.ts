import { ProgressionId } from '../../../members/enums/progression'

const english = {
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
  srOption: 'option',
  srOptions: 'options',
  srAvailable: 'available',
  srIntensityFactor: 'Intensity Factor',
  srHour: 'hour',
  srHours: 'hours',
  srMinute: 'minute',
  srMinutes: 'minutes',
  srSecond: 'second',
  srSeconds: 'seconds',
  srLoading: 'Loading',
  srPreviousMonth: 'Previous month',
  srNextMonth: 'Next month',
  srPreviousYear: 'Previous year',
  srNextYear: 'Next year',
  today: 'Today',
  srChooseDate: 'Choose date',
}

const progressionNames: Record<ProgressionId, string> = {
  [ProgressionId.Endurance]: 'Endurance',
  [ProgressionId.Tempo]: 'Tempo',
  [ProgressionId.SweetSpot]: 'Sweet Spot',
  [ProgressionId.Threshold]: 'Threshold',
  [ProgressionId.VO2Max]: 'VO2 Max',
  [ProgressionId.Anaerobic]: 'Anaerobic',
  [ProgressionId.Sprint]: 'Sprint',
  [ProgressionId.Missing]: 'Missing',
}

/** What the kit's components say by themselves. Texts whose key begins with "sr" are for screen readers only. */
export type TranslatableStrings = typeof english & { progressionNames: Record<ProgressionId, string> }

export type TranslatedStrings = Partial<typeof english> & { progressionNames?: Partial<Record<ProgressionId, string>> }

export const englishStrings: TranslatableStrings = { ...english, progressionNames }

/** English wherever a translation is missing or no text. */
export const withEnglish = ({ progressionNames, ...translated }: TranslatedStrings): TranslatableStrings => ({
  ...english,
  ...textsOf(translated),
  progressionNames: { ...englishStrings.progressionNames, ...textsOf(progressionNames ?? {}) },
})

const textsOf = (texts: object) => Object.fromEntries(Object.entries(texts).filter(([, text]) => typeof text === 'string'))
