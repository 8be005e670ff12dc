import type { FtpChangeSource } from '../../domain/ftp'
import type { GenderId, Locale, WorkoutTextSize } from '../../enums/member'
import type { BiometricType } from '../../enums/progression'
import { boolean, json, moment, number, type Row, table, text, withMemberKey } from '../shapes'

/** Settings of a member that stay on this computer. Don't add new ones here: they belong to the table `memberSetting`. */
export interface DeprecatedNonSyncedMemberSettingsBag {
  hideGroupWorkoutGuide?: boolean
  hideGroupWorkoutBanner?: boolean
  hideGroupWorkoutAppVersion?: boolean
  showRpeDescription?: boolean
  workoutPlayerTopSectionHeightPixels?: number
}

/** The profiles of all members who have signed in on this computer. */
export const member = table('Member', {
  id: number.key,
  updated: moment,
  avatarFileId: text,
  avatarUrl: text,
  email: text,
  firstName: text,
  ftp: number,
  ftpUpdated: moment.orNull,
  genderId: number.as<GenderId>().orNull,
  intervalBeepVolume: number,
  isCadenceTriggeringPermitted: boolean,
  isMetric: boolean,
  isOnboardingComplete: boolean,
  isPrivate: boolean,
  isSoundMuted: boolean,
  isWorkoutTextSoundMuted: boolean,
  isWorkoutTextHidden: boolean,
  workoutTextSize: number.as<WorkoutTextSize>(),
  lastName: text,
  powerSmoothingPeriod: number,
  trainingTypeId: number,
  trainerId: number,
  username: text,
  showWattloomPanel: boolean,
  weightKg: number,
  weightUpdated: moment.orNull,
  /** The circumference in millimetres. */
  wheelCircumference: number,
  selectedWorkoutTab: text,
  skipAntHelp: boolean,
  roles: json.as<string[]>(),
  timeZoneInfoSerializedString: text,
  tzdbIdentifier: text,
  dateOfBirth: moment.orNull,
  dobAssertion: moment.orNull,
  memberSettings: json.as<DeprecatedNonSyncedMemberSettingsBag>(),
  symptomOptions: json.as<string[]>(),
  lastAppContact: moment.orNull,
  signupDate: moment.orNull,
  locale: text.as<Locale>().orNull,
  connectedProviders: json.as<string[]>(),
  hasCompletedRampTest: boolean,
  hasPlannedTraining: boolean,
  ftpSource: number.as<FtpChangeSource>().orNull,
})
export type MemberRow = Row<typeof member>

export const memberSetting = withMemberKey(
  table('MemberSetting', {
    id: text.key,
    updated: moment,
    isSynchronized: boolean,
    memberId: number,
    value: json,
  }),
  'memberId',
)
export type MemberSettingRow = Row<typeof memberSetting>

export const memberBiometric = table('MemberBiometric', {
  id: number.key,
  memberId: number,
  type: number.as<BiometricType>(),
  /** The time when the member reached this value, such as a weight. */
  updated: moment,
  value: number,
})

/** The history of the member's FTP. */
export const fitnessThreshold = table('FitnessThreshold', {
  id: number.key,
  memberId: number,
  source: number.as<FtpChangeSource>(),
  /** The time when the member reached this value of the FTP. */
  updated: moment,
  value: number,
})

export interface Symptom {
  id: number
  category: string
  subcategory: string
  description: string
}

/**
 * The symptoms that the member has recorded for each day. Both times are stored in TEXT columns, as ticks (units of 100 ns since the year
 * 1) in decimal digits.
 */
export const symptomTracking = table('SymptomTracking', {
  id: number.key,
  date: moment.in('trackingDate'),
  periodFlowId: number.orNull,
  symptoms: json.as<Symptom[]>().in('symptomsJson'),
  updated: moment,
})

export const team = table('Team', {
  id: number.key,
  description: text.orNull,
  isPrivate: boolean,
  name: text,
  updated: moment,
  workoutIds: json.as<number[]>(),
})
export type TeamRow = Row<typeof team>

export const teamMember = table('TeamMember', {
  id: number.key,
  memberId: number,
  teamId: number,
})
