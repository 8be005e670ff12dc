import { ActivityType } from '../../enums/activity'
import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  resize: 'Resize',
})

/** Nouns for a single activity, as in "Edit run" or "Delete this swim". */
export const activityNouns = defineMessages({
  [ActivityType.Cycling]: 'ride',
  [ActivityType.Running]: 'run',
  [ActivityType.Swimming]: 'swim',
  [ActivityType.Walking]: 'walk',
  [ActivityType.Hiking]: 'hike',
  [ActivityType.StrengthTraining]: 'strength training',
  [ActivityType.Skiing]: 'ski',
  [ActivityType.Golf]: 'golf',
  [ActivityType.Rowing]: 'row',
  [ActivityType.Yoga]: 'yoga',
  [ActivityType.StandUpPaddleBoarding]: 'paddle board',
  [ActivityType.Kayaking]: 'kayak',
  [ActivityType.Transition]: 'transition',
  [ActivityType.Rest]: 'rest',
  [ActivityType.Other]: 'other',
  [ActivityType.Unknown]: 'activity',
})

/** Names of the sports. */
export const sportNames = defineMessages({
  [ActivityType.Cycling]: 'Cycling',
  [ActivityType.Running]: 'Running',
  [ActivityType.Swimming]: 'Swimming',
  [ActivityType.Walking]: 'Walking',
  [ActivityType.Hiking]: 'Hiking',
  [ActivityType.StrengthTraining]: 'Strength Training',
  [ActivityType.Skiing]: 'Skiing',
  [ActivityType.Golf]: 'Golf',
  [ActivityType.Rowing]: 'Rowing',
  [ActivityType.Yoga]: 'Yoga',
  [ActivityType.StandUpPaddleBoarding]: 'Stand Up Paddle Boarding',
  [ActivityType.Kayaking]: 'Kayaking',
  [ActivityType.Transition]: 'Transition',
  [ActivityType.Rest]: 'Rest',
  [ActivityType.Other]: 'Other',
  [ActivityType.Unknown]: 'Unknown',
})

/** Short names for the types of activity, such as "Bike", as in a status line. */
export const activityLabels = defineMessages({
  [ActivityType.Unknown]: 'Unknown',
  [ActivityType.Cycling]: 'Bike',
  [ActivityType.Running]: 'Run',
  [ActivityType.Swimming]: 'Swim',
  [ActivityType.Other]: 'Other',
  [ActivityType.Walking]: 'Walk',
  [ActivityType.Hiking]: 'Hike',
  [ActivityType.StrengthTraining]: 'Strength Training',
  [ActivityType.Skiing]: 'Ski',
  [ActivityType.Golf]: 'Golf',
  [ActivityType.Rowing]: 'Row',
  [ActivityType.Yoga]: 'Yoga',
  [ActivityType.StandUpPaddleBoarding]: 'Stand Up Paddleboarding',
  [ActivityType.Kayaking]: 'Kayak',
  [ActivityType.Transition]: 'Transition',
  [ActivityType.Rest]: 'Rest Day',
})

export const importedKinds = defineMessages({
  eBike: 'E-Bike',
  backcountry: 'Backcountry',
  nordicSki: 'Nordic Ski',
  snowboard: 'Snowboard',
})
