import { DateTime } from 'luxon'
import type { MemberRow } from '../db/tables/member'

/**
 * For each field of a member's database row: its name and type in the JSON that the web service sends and receives. Fields that aren't
 * listed stay on this computer.
 */
const fields = {
  id: ['Id', 'number'],
  updated: ['Updated', 'time'],
  avatarUrl: ['AvatarUrl', 'string'],
  email: ['Email', 'string'],
  firstName: ['FirstName', 'string'],
  ftp: ['Ftp', 'number'],
  ftpUpdated: ['FtpUpdated', 'time'],
  genderId: ['GenderId', 'number'],
  isCadenceTriggeringPermitted: ['IsCadenceTriggeringPermitted', 'boolean'],
  isMetric: ['IsMetric', 'boolean'],
  isOnboardingComplete: ['IsOnboardingComplete', 'boolean'],
  isPrivate: ['IsPrivate', 'boolean'],
  isSoundMuted: ['IsSoundMuted', 'boolean'],
  isWorkoutTextSoundMuted: ['IsWorkoutTextSoundMuted', 'boolean'],
  isWorkoutTextHidden: ['IsWorkoutTextHidden', 'boolean'],
  workoutTextSize: ['WorkoutTextSize', 'number'],
  lastName: ['LastName', 'string'],
  powerSmoothingPeriod: ['PowerSmoothingPeriod', 'number'],
  trainingTypeId: ['TrainingTypeId', 'number'],
  trainerId: ['TrainerId', 'number'],
  username: ['Username', 'string'],
  weightKg: ['WeightKg', 'number'],
  weightUpdated: ['WeightUpdated', 'time'],
  wheelCircumference: ['WheelCircumference', 'number'],
  roles: ['Roles', 'list'],
  timeZoneInfoSerializedString: ['TimeZoneInfo', 'string'],
  tzdbIdentifier: ['TzdbIdentifier', 'string'],
  dateOfBirth: ['DateOfBirth', 'time'],
  dobAssertion: ['DobAssertion', 'time'],
  lastAppContact: ['LastAppContact', 'time'],
  signupDate: ['SignupDate', 'time'],
  locale: ['Locale', 'string'],
  connectedProviders: ['ConnectedProviders', 'list'],
  hasCompletedRampTest: ['HasCompletedRampTest', 'boolean'],
  hasPlannedTraining: ['HasPlannedTraining', 'boolean'],
  ftpSource: ['FtpSource', 'number'],
} as const satisfies Partial<Record<keyof MemberRow, readonly [name: string, kind: Kind]>>

type Kind = 'number' | 'string' | 'boolean' | 'time' | 'list'

export type SyncedMember = Pick<MemberRow, keyof typeof fields>
const entries = Object.entries(fields) as [keyof SyncedMember, readonly [string, Kind]][]

/** Returns true if the web service gets any of these changed fields of the member. */
export const isInDocument = (changes: Partial<MemberRow>): boolean => Object.keys(changes).some((field) => field in fields)

/**
 * Converts a member's JSON from the web service to a database row. Throws when it has no id or time, or when a field has the wrong type.
 */
export function memberFromDocument(document: Record<string, unknown>): SyncedMember {
  const row = Object.fromEntries(entries.map(([field, [name, kind]]) => [field, read(document[name], kind, name)])) as SyncedMember
  if (!row.id || !row.updated) throw new Error('The web service sent a member without "Id" or "Updated"')
  return row
}

export function memberToDocument(member: SyncedMember): Record<string, unknown> {
  // The time of the member's last contact isn't sent, because the web service sets it itself.
  const values = { ...member, lastAppContact: null }
  return Object.fromEntries(entries.map(([field, [name, kind]]) => [name, kind === 'time' ? isoText(values[field]) : values[field]]))
}

const empty: Partial<Record<Kind, unknown>> = { boolean: false, list: [] }

function read(value: unknown, kind: Kind, name: string): unknown {
  if (value === null || value === undefined) return empty[kind] ?? null
  const time = kind === 'time' ? DateTime.fromISO(String(value), { zone: 'utc' }) : undefined
  const fits = time ? time.isValid : kind === 'list' ? Array.isArray(value) : typeof value === kind
  if (!fits) throw new Error(`The web service sent a member whose "${name}" is no ${kind}`)
  return time ?? value
}

const isoText = (time: unknown) => (time as DateTime | null)?.toUTC().toISO() ?? null
