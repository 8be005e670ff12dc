import { PlayerStage } from '../player/commands'
import type { FtpTestResult } from '../player/view-model/ftp-prompts'
import { type Check, flag, numeric, oneOf, optional, orNull, record, second, text, whole } from './checks'

/** What riders tell each other. These are the codes of the room's events. */
export enum GroupMessageType {
  Data = 0,
  Tick = 1,
  IntervalSummary = 2,
  Status = 3,
  MicrophoneStatus = 4,
  CameraStatus = 5,
  HostPreferences = 6,
  HostDisableAudioVideo = 7,
  HostRemoveAthlete = 8,
  RiderRequestedLeaveWorkout = 9,
}

export interface GroupPayloads {
  [GroupMessageType.Data]: GroupRiderData
  /** Null without a course. */
  [GroupMessageType.Tick]: GroupTick | null
  [GroupMessageType.IntervalSummary]: GroupIntervalSummary | null
  [GroupMessageType.Status]: GroupPlayerStatus
  /** Whether it's on, as the next one. */
  [GroupMessageType.MicrophoneStatus]: boolean
  [GroupMessageType.CameraStatus]: boolean
  [GroupMessageType.HostPreferences]: HostPreferences
  [GroupMessageType.HostDisableAudioVideo]: HostDisableAudioVideo
  [GroupMessageType.HostRemoveAthlete]: HostRemoveAthlete
  [GroupMessageType.RiderRequestedLeaveWorkout]: undefined
}

export type GroupMessage = {
  [Code in GroupMessageType]: GroupPayloads[Code] extends undefined
    ? { readonly code: Code; readonly value?: undefined }
    : { readonly code: Code; readonly value: GroupPayloads[Code] }
}[GroupMessageType]

/** What a rider's devices measure. What isn't shared is left out. */
export interface GroupRiderData {
  /** In rpm. */
  readonly c?: number | null
  /** In beats per minute. */
  readonly h?: number | null
  /** As it's shown to others: in watts, or in percent of the rider's FTP. */
  readonly p?: SharedPower
  /** In watts. */
  readonly sP: number | null
}

export interface SharedPower {
  readonly t: 'w' | '%'
  readonly v: number | null
}

/** A ridden second with its target, as it begins (left) and as the trainer is driven (right). */
export interface GroupTick {
  readonly t: number
  /** In percent of FTP. */
  readonly tLP: number | null
  readonly tRP: number | null
  /** In whole watts. */
  readonly tLW: number | null
  readonly tRW: number | null
  /** The sender's clock, in seconds since 1970. Clocks differ, so nobody reads it. */
  readonly tm: number
}

/** How the rider's interval has gone so far. */
export interface GroupIntervalSummary {
  readonly sT: number
  readonly eT: number
  readonly aP: number | null
  readonly aTP: number | null
  readonly aHR: number | null
  readonly aC: number | null
  readonly n: string
  /** The workout names it. */
  readonly i: boolean
  readonly f: boolean
}

/** Where a rider's player stands. */
export interface GroupPlayerStatus {
  readonly countdownSeconds: number
  readonly hasCountdownCompletedOnce: boolean
  readonly isCountingDown: boolean
  /** Null before the start. */
  readonly stage: PlayerStage | null
  /** That will be recorded. */
  readonly nextTick?: number | null
  readonly testResult?: FtpTestResult | null
  /** What a ramp test suggests so far. */
  readonly liveFtp?: number | null
}

export interface HostPreferences {
  readonly showWorkoutCode: boolean
}

/** Turns off one device of the rider who is named. */
export interface HostDisableAudioVideo {
  readonly actorNr: number
  readonly disableAudio?: boolean
  readonly disableVideo?: boolean
}

export interface HostRemoveAthlete {
  readonly actorNr: number
  readonly memberId: number
  readonly roomCode: string
}

/** Names of the properties that everyone in the room sees: those of a rider, then those of the room, which also its list shows. */
export enum GroupPropertyKey {
  MemberId = 'memberId',
  Ftp = 'ftp',
  FirstName = 'firstName',
  InstanceId = 'instanceId',
  GitCommitHash = 'gitCommitHash',
  AppVersion = 'appVersion',
  /** The room has one, too. */
  WorkoutId = 'workoutId',
  Athletes = 'athletes',
  HostPreferences = 'hostPreferences',
  OwnerMemberId = 'ownerMemberId',
  OwnerUsername = 'ownerUsername',
  /** The host's newest `GroupPlayerStatus`. */
  Status = 'Status',
}

/** The group workout that a member was let into. The player's address carries it as JSON. */
export interface GroupRoomInfo {
  /** Also of the channel for sound and pictures. */
  readonly id: string
  /** Who opened the room. */
  readonly creator: { readonly id: number; readonly isAdmin: boolean; readonly username: string }
  /** The code, by which the room service knows the room. */
  readonly roomId: string
  readonly workoutId?: number
}

/** How entering a room went. */
export interface RoomConnectionResult {
  readonly successful: boolean
  readonly errorCode?: number
  readonly errorMsg?: string
  readonly roomName?: string
}

export type GroupJoinResult =
  | { readonly type: 'success'; readonly data: GroupRoomInfo }
  /** `portError`: something on the way, such as a firewall, lets nothing through to the room service. */
  | { readonly type: 'error'; readonly message: string; readonly code?: number; readonly portError?: boolean }

/** What a rider's application says of itself to those who see and hear the rider. */
export interface RiderTag {
  readonly workoutId?: number
  readonly memberId?: number
  readonly ftp?: number
  readonly gitCommitHash?: string
  readonly appVersion?: string
}

/** Answers a tag as it came from another rider, or null when it can't be used. */
export function readRiderTag(tag: string): RiderTag | null {
  try {
    const value: unknown = JSON.parse(tag)
    return isRiderTag(value) ? value : null
  } catch {
    return null
  }
}

/** Answers a message as it came from another rider, or null when it isn't one that can be used. */
export function readGroupMessage(code: number, value: unknown): GroupMessage | null {
  const fits = checks[code as GroupMessageType]
  return fits?.(value) ? ({ code, value } as GroupMessage) : null
}

const measured = orNull(numeric)

const isRiderTag = record<RiderTag>({
  workoutId: optional(numeric),
  memberId: optional(numeric),
  ftp: optional(numeric),
  gitCommitHash: optional(text),
  appVersion: optional(text),
})

const checks: { [Code in GroupMessageType]: Check<GroupPayloads[Code]> } = {
  [GroupMessageType.Data]: record<GroupRiderData>({
    c: optional(measured),
    h: optional(measured),
    p: optional(record<SharedPower>({ t: oneOf('w', '%'), v: measured })),
    sP: measured,
  }),
  [GroupMessageType.Tick]: orNull(
    record<GroupTick>({ t: second, tLP: measured, tRP: measured, tLW: measured, tRW: measured, tm: numeric }),
  ),
  [GroupMessageType.IntervalSummary]: orNull(
    record<GroupIntervalSummary>({
      sT: second,
      eT: second,
      aP: measured,
      aTP: measured,
      aHR: measured,
      aC: measured,
      n: text,
      i: flag,
      f: flag,
    }),
  ),
  [GroupMessageType.Status]: record<GroupPlayerStatus>({
    countdownSeconds: second,
    hasCountdownCompletedOnce: flag,
    isCountingDown: flag,
    stage: orNull(oneOf(...Object.values(PlayerStage))),
    nextTick: optional(orNull(second)),
    testResult: optional(orNull(record<FtpTestResult>({ ftp: numeric, originalFtp: numeric, kg: numeric }))),
    liveFtp: optional(measured),
  }),
  [GroupMessageType.MicrophoneStatus]: flag,
  [GroupMessageType.CameraStatus]: flag,
  [GroupMessageType.HostPreferences]: record<HostPreferences>({ showWorkoutCode: flag }),
  [GroupMessageType.HostDisableAudioVideo]: record<HostDisableAudioVideo>({
    actorNr: whole,
    disableAudio: optional(flag),
    disableVideo: optional(flag),
  }),
  [GroupMessageType.HostRemoveAthlete]: record<HostRemoveAthlete>({ actorNr: whole, memberId: whole, roomCode: text }),
  // Whatever came with it: the rider leaves.
  [GroupMessageType.RiderRequestedLeaveWorkout]: (_value): _value is undefined => true,
}
