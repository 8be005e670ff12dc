import { PlayerStage } from '../player/commands'
import type { FtpTestResult } from '../player/view-model/ftp-prompts'
import { type Check, flag, numeric, oneOf, optional, orNull, record, second, text, whole } from './checks'

/** Kinds of messages between riders. The numbers are codes of the room service's events. */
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
  /** The ridden tick, or null if the rider's player has no course. */
  [GroupMessageType.Tick]: GroupTick | null
  [GroupMessageType.IntervalSummary]: GroupIntervalSummary | null
  [GroupMessageType.Status]: GroupPlayerStatus
  /** True if the rider's microphone or camera is on. */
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

/** Readings of a rider's devices. Those that the rider doesn't share are missing. */
export interface GroupRiderData {
  /** Cadence in rpm. */
  readonly c?: number | null
  /** Heart rate in beats per minute. */
  readonly h?: number | null
  /** Power as it's shown to others: in watts, or in percent of the rider's FTP. */
  readonly p?: SharedPower
  /** Smoothed power in watts. */
  readonly sP: number | null
}

export interface SharedPower {
  readonly t: 'w' | '%'
  readonly v: number | null
}

/** A ridden tick with its target. L (left) is the target when the tick begins, R (right) the one that the trainer is set to. */
export interface GroupTick {
  readonly t: number
  /** Targets in percent of FTP. */
  readonly tLP: number | null
  readonly tRP: number | null
  /** Targets in whole watts. */
  readonly tLW: number | null
  readonly tRW: number | null
  /** The sender's time in seconds since 1970. It's not used, as clocks differ. */
  readonly tm: number
}

/** Summary of the rider's current interval. */
export interface GroupIntervalSummary {
  readonly sT: number
  readonly eT: number
  readonly aP: number | null
  readonly aTP: number | null
  readonly aHR: number | null
  readonly aC: number | null
  readonly n: string
  /** True if the workout names the interval. */
  readonly i: boolean
  readonly f: boolean
}

/** Status of a rider's player. */
export interface GroupPlayerStatus {
  readonly countdownSeconds: number
  readonly hasCountdownCompletedOnce: boolean
  readonly isCountingDown: boolean
  /** Stage of the rider's ride. Null before the start. */
  readonly stage: PlayerStage | null
  /** Next tick to be recorded. */
  readonly nextTick?: number | null
  readonly testResult?: FtpTestResult | null
  /** FTP in watts that a ramp test would give now. */
  readonly liveFtp?: number | null
}

export interface HostPreferences {
  readonly showWorkoutCode: boolean
}

/** Command that turns off the microphone or camera of one rider. */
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

/**
 * Names of the properties that everyone in the room sees. First those of a rider, then those of the room, which are also in the
 * list of rooms.
 */
export enum GroupPropertyKey {
  MemberId = 'memberId',
  Ftp = 'ftp',
  FirstName = 'firstName',
  InstanceId = 'instanceId',
  GitCommitHash = 'gitCommitHash',
  AppVersion = 'appVersion',
  /** Id of the workout, as a property of a rider and also of the room. */
  WorkoutId = 'workoutId',
  Athletes = 'athletes',
  HostPreferences = 'hostPreferences',
  OwnerMemberId = 'ownerMemberId',
  OwnerUsername = 'ownerUsername',
  /** Latest `GroupPlayerStatus` of the host. */
  Status = 'Status',
}

/** A group workout that the member can join. It's part of the player's address, as JSON. */
export interface GroupRoomInfo {
  /** Id of the group workout and of its channel for sound and video. */
  readonly id: string
  /** The member who created the room. */
  readonly creator: { readonly id: number; readonly isAdmin: boolean; readonly username: string }
  /** Code with which members join. The room service uses it as the room's name. */
  readonly roomId: string
  readonly workoutId?: number
}

/** Result of joining a room. */
export interface RoomConnectionResult {
  readonly successful: boolean
  readonly errorCode?: number
  readonly errorMsg?: string
  readonly roomName?: string
}

export type GroupJoinResult =
  | { readonly type: 'success'; readonly data: GroupRoomInfo }
  /** `portError` is true if a firewall or the like blocks the room service. */
  | { readonly type: 'error'; readonly message: string; readonly code?: number; readonly portError?: boolean }

/** Data that a rider's application sends to the media service, for the others. */
export interface RiderTag {
  readonly workoutId?: number
  readonly memberId?: number
  readonly ftp?: number
  readonly gitCommitHash?: string
  readonly appVersion?: string
}

/** Parses a tag from another rider. Null if it's invalid. */
export function readRiderTag(tag: string): RiderTag | null {
  try {
    const value: unknown = JSON.parse(tag)
    return isRiderTag(value) ? value : null
  } catch {
    return null
  }
}

/** Validates a message from another rider. Null if it's invalid. */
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
  // This message has no payload, so anything that comes with it is ignored.
  [GroupMessageType.RiderRequestedLeaveWorkout]: (_value): _value is undefined => true,
}
