import { PlayerStage } from '../player/commands'
import type { FtpTestResult } from '../player/view-model/ftp-prompts'
import { type Check, flag, numeric, oneOf, optional, orNull, record, second, text, whole } from './checks'

/** Kinds of messages that the riders of a group send to each other. The numbers are part of the messages. */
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
  /** The second of the workout that was just ridden, or null if the rider has no workout. */
  [GroupMessageType.Tick]: GroupTick | null
  [GroupMessageType.IntervalSummary]: GroupIntervalSummary | null
  [GroupMessageType.Status]: GroupPlayerStatus
  /** True if the rider's microphone is on. The next message tells the same of the camera. */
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

/** Sensor readings of a rider, for the others of the group. Those that the rider doesn't share are missing. */
export interface GroupRiderData {
  /** Cadence in rpm. */
  readonly c?: number | null
  /** Heart rate in beats per minute. */
  readonly h?: number | null
  /** The rider's power: in watts, or in percent of FTP if they want to hide the watts. */
  readonly p?: SharedPower
  /** Smoothed power in watts. */
  readonly sP: number | null
}

export interface SharedPower {
  readonly t: 'w' | '%'
  readonly v: number | null
}

/**
 * A second of the workout (t) with its target power. L (left) is the target when the second begins, R (right) the one that the trainer is
 * set to.
 */
export interface GroupTick {
  readonly t: number
  /** Targets in percent of FTP. */
  readonly tLP: number | null
  readonly tRP: number | null
  /** Targets in whole watts. */
  readonly tLW: number | null
  readonly tRW: number | null
  /** Time on the sender's clock in seconds since 1970. It's not used, as clocks differ. */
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
  /** True if the interval is part of the workout, false if it only fills a gap. */
  readonly i: boolean
  readonly f: boolean
}

/** Status of a rider's player. */
export interface GroupPlayerStatus {
  readonly countdownSeconds: number
  readonly hasCountdownCompletedOnce: boolean
  readonly isCountingDown: boolean
  /** Tells whether the rider's ride is running, paused or over. Null before the start. */
  readonly stage: PlayerStage | null
  /** Next tick to be recorded. */
  readonly nextTick?: number | null
  readonly testResult?: FtpTestResult | null
  /** The FTP in watts that the rider would get if the ramp test ended now. */
  readonly liveFtp?: number | null
}

export interface HostPreferences {
  readonly showWorkoutCode: boolean
}

/** Message by which the host turns off the microphone or camera of one rider. */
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
 * Names of data that all riders of a group can see. The first ones are about a rider, the others about the group; those are also in the
 * list of group rides.
 */
export enum GroupPropertyKey {
  MemberId = 'memberId',
  Ftp = 'ftp',
  FirstName = 'firstName',
  InstanceId = 'instanceId',
  GitCommitHash = 'gitCommitHash',
  AppVersion = 'appVersion',
  /** Id of the workout. Both a rider and the group have it. */
  WorkoutId = 'workoutId',
  Athletes = 'athletes',
  HostPreferences = 'hostPreferences',
  OwnerMemberId = 'ownerMemberId',
  OwnerUsername = 'ownerUsername',
  /** Latest `GroupPlayerStatus` of the host. */
  Status = 'Status',
}

/** A group ride that the member can join. It's part of the address of the ride's screen, as JSON. */
export interface GroupRoomInfo {
  /** Id of the group ride, also for its sound and video. */
  readonly id: string
  /** The member who created the room. */
  readonly creator: { readonly id: number; readonly isAdmin: boolean; readonly username: string }
  /** Code that members type in to join the group ride. */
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
  /** `portError` is true if a firewall or the like blocks the service that connects the group's riders. */
  | { readonly type: 'error'; readonly message: string; readonly code?: number; readonly portError?: boolean }

/** Data about a rider that the other riders get together with the sound and video. */
export interface RiderTag {
  readonly workoutId?: number
  readonly memberId?: number
  readonly ftp?: number
  readonly gitCommitHash?: string
  readonly appVersion?: string
}

/** Reads the data about a rider that came with the sound and video. Null if it's invalid. */
export function readRiderTag(tag: string): RiderTag | null {
  try {
    const value: unknown = JSON.parse(tag)
    return isRiderTag(value) ? value : null
  } catch {
    return null
  }
}

/** Checks a message from another rider of the group. Null if it's invalid. */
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
  // This message has no content, so anything that comes with it is ignored.
  [GroupMessageType.RiderRequestedLeaveWorkout]: (_value): _value is undefined => true,
}
