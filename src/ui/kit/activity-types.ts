import { ActivityType } from '../../enums/activity'
import { displayLanguage, translate } from '../../members/locale/catalog'
import { activityLabels, activityNouns, importedKinds, sportNames } from './messages'

const { Cycling, Running, Swimming, Walking, Hiking, Skiing, Golf, Rowing, Kayaking } = ActivityType
const { StrengthTraining, Yoga, StandUpPaddleBoarding, Transition, Other, Unknown } = ActivityType

/** How a text is written: in small letters, with a capital letter for each word, or with one for the first word only. */
export type CaseStyle = 'lcase' | 'title' | 'cap-first'

/** Noun for one activity of a sport, such as "run" for running. */
export const activityTypeNameLower = (type: ActivityType) => casedMessage(activityNouns[type] ?? activityNouns[Unknown])

/** The name of a sport, such as "Running". */
export const activityTypeName = (type: ActivityType) => casedMessage(sportNames[type] ?? sportNames[Unknown])

/**
 * The displayed name for the kind of an activity. `sport` and `subSport`, as devices and services send them, tell e-bike rides from other
 * rides.
 */
export function activityTypeDisplayName(type: ActivityType, sport?: string | null, subSport?: string | null): string {
  return translate(importedKindOf(type, sport, subSport) ?? activityLabels[type] ?? activityLabels[Other])
}

/** A more precise name for an activity that a device or service has sent, such as snowboarding for `Skiing`, or null if there is none. */
export function importedKindOf(type: ActivityType, sport?: string | null, subSport?: string | null): string | null {
  const { eBike, backcountry, nordicSki, snowboard } = importedKinds
  const names = `${sport ?? ''} ${subSport ?? ''}`.toLowerCase()
  if (type === Cycling) return names.includes('ebik') ? eBike : null
  if (type !== Skiing) return null
  if (names.includes('backcountry')) return backcountry
  if (['crosscountry', 'nordic', 'roller', 'skate'].some((word) => names.includes(word))) return nordicSki
  return names.includes('snowboard') ? snowboard : null
}

/** Returns a function that translates a message and gives it the wanted capital letters. */
export const casedMessage = (message: string) => (style?: CaseStyle) => {
  const text = translate(message)
  const language = displayLanguage()
  const capitalized = (word: string) => word.charAt(0).toLocaleUpperCase(language) + word.slice(1).toLocaleLowerCase(language)
  if (style === 'lcase') return text.toLocaleLowerCase(language)
  if (style === 'title') return text.split(/\s+/).map(capitalized).join(' ')
  return style === 'cap-first' ? capitalized(text) : text
}

// Metrics of each sport

const onFoot = [Running, Hiking, Walking, Transition]

export const hasPowerMetrics = (type: ActivityType) => [Cycling, Running, Rowing].includes(type)

export const hasElevationMetrics = (type: ActivityType, sport?: string | null, subSport?: string | null) =>
  [Cycling, Running, Hiking, Walking].includes(type) || (type === Skiing && /country|nordic/i.test(`${sport ?? ''} ${subSport ?? ''}`))

export const usesStrokeCadence = (type: ActivityType) => [Swimming, Rowing, Kayaking, StandUpPaddleBoarding].includes(type)

export const hasCadenceMetrics = (type: ActivityType) => type === Cycling || onFoot.includes(type) || usesStrokeCadence(type)

/** True for sports that show pace (time for a distance) instead of speed. */
export const usesPace = (type: ActivityType) => [...onFoot, Swimming, Rowing, StandUpPaddleBoarding].includes(type)

export const usesSpeed = (type: ActivityType) => ![Golf, StrengthTraining, Yoga].includes(type)

/** Sports other than riding, running, swimming and strength training. */
export const secondaryActivityTypes = [Walking, Hiking, Skiing, Golf, Rowing, Yoga, StandUpPaddleBoarding, Kayaking, Other]
