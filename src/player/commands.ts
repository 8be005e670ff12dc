/** Where a ride stands. Null, beside these, is a ride that hasn't begun. */
export enum PlayerStageType {
  Running = 0,
  Paused = 1,
  WorkoutComplete = 2,
  Disposed = 3,
  Discarded = 4,
}

/** The same for screens, which may cover a ride with a question about the rider's FTP. */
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

/** What whoever controls a ride sends to it. */
export type ControlMessage =
  | { type: PlayerMessage.Play | PlayerMessage.Pause | PlayerMessage.Dispose | PlayerMessage.Discard | PlayerMessage.Save }
  | ExtendIntervalRequested
  | IntensityChangeRequested
  | CreateRampTestCooldown
  | FtpPromptResponse
  | { type: PlayerMessage.Seek; tick: number }

export interface ExtendIntervalRequested {
  type: PlayerMessage.ExtendIntervalRequested
  /** Takes the newest extension back. */
  undo: boolean
  /** In seconds; 0 for an undo. */
  duration: number
  /** The tick that the rider saw when asking. */
  requestedAtTick: number
  isWarmupExtendable: boolean
}

export interface IntensityChangeRequested {
  type: PlayerMessage.IntensityChangeRequested
  /** The step that led to the new value, in points of a percent. */
  percentChange: number
  /** In percent, from 1 to 999. */
  value: number
}

export interface CreateRampTestCooldown {
  type: PlayerMessage.CreateRampTestCooldown
  /** In watts. */
  cooldownFtp: number
}

export interface FtpPromptResponse {
  type: PlayerMessage.FtpPromptResponse
  accept: boolean
  /** In watts. */
  recommendedFtp: number
}

/** What happens within a ride by itself. */
export interface PlayerInternalEvent {
  type: 'END_TICK_REACHED' | 'RAMP_TEST_COOLDOWN_CREATED'
}

export enum CompletionType {
  /** The course ran out. */
  EndTickReached = 0,
  /** The rider ended the ride and kept it. */
  UserRequested = 1,
}

/** Never changed: each transition makes a new one. */
export interface StageRecord {
  readonly stage: PlayerStageType | null
  /** Set with `WorkoutComplete` only. */
  readonly completionType: CompletionType | null
}
