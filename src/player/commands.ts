/** Stage of a ride. Variables of this type are null before the ride begins. */
export enum PlayerStageType {
  Running = 0,
  Paused = 1,
  WorkoutComplete = 2,
  Disposed = 3,
  Discarded = 4,
}

/** Stage of a ride for screens. Unlike `PlayerStageType` it includes the question about a new FTP. */
export enum PlayerStage {
  Running = 'Running',
  Paused = 'Paused',
  FtpPrompt = 'FtpPrompt',
  WorkoutComplete = 'WorkoutComplete',
  Disposed = 'Disposed',
  Discarded = 'Discarded',
}

export enum PlayerMessage {
  Play = 'PLAY',
  Pause = 'PAUSE',
  Dispose = 'DISPOSE',
  Discard = 'DISCARD',
  Save = 'SAVE',
  ExtendIntervalRequested = 'EXTEND_INTERVAL',
  IntensityChangeRequested = 'INTENSITY_CHANGE',
  CreateRampTestCooldown = 'CREATE_RAMP_TEST_COOLDOWN',
  FtpPromptResponse = 'FTP_PROMPT_RESPONSE',
  Seek = 'SEEK',
}

/** Messages that the view model sends to the player. */
export type ControlMessage =
  | { type: PlayerMessage.Play | PlayerMessage.Pause | PlayerMessage.Dispose | PlayerMessage.Discard | PlayerMessage.Save }
  | ExtendIntervalRequested
  | IntensityChangeRequested
  | CreateRampTestCooldown
  | FtpPromptResponse
  | { type: PlayerMessage.Seek; tick: number }

export interface ExtendIntervalRequested {
  type: PlayerMessage.ExtendIntervalRequested
  /** True to remove the latest extension. */
  undo: boolean
  /** Seconds to add; 0 for an undo. */
  duration: number
  /** Tick that was on screen when the rider pressed the button. */
  requestedAtTick: number
  isWarmupExtendable: boolean
}

export interface IntensityChangeRequested {
  type: PlayerMessage.IntensityChangeRequested
  /** Change from the previous intensity in percentage points. */
  percentChange: number
  /** New intensity in percent, from 1 to 999. */
  value: number
}

export interface CreateRampTestCooldown {
  type: PlayerMessage.CreateRampTestCooldown
  /** FTP in watts on which the cooldown is based. */
  cooldownFtp: number
}

export interface FtpPromptResponse {
  type: PlayerMessage.FtpPromptResponse
  accept: boolean
  /** Offered FTP in watts. */
  recommendedFtp: number
}

/** Events that the player raises itself during a ride. */
export interface PlayerInternalEvent {
  type: 'END_TICK_REACHED' | 'RAMP_TEST_COOLDOWN_CREATED'
}

export enum CompletionType {
  /** The course was ridden to its end. */
  EndTickReached = 0,
  /** The rider ended the ride and saved it. */
  UserRequested = 1,
}

/** Immutable record of the current stage: each transition creates a new one. */
export interface StageRecord {
  readonly stage: PlayerStageType | null
  /** Set only if `stage` is `WorkoutComplete`. */
  readonly completionType: CompletionType | null
}
