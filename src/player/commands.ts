/** Tells whether a ride is running, paused or over. Before the ride begins, null is used instead. */
export enum PlayerStageType {
  Running = 0,
  Paused = 1,
  WorkoutComplete = 2,
  Disposed = 3,
  Discarded = 4,
}

/**
 * Tells screens whether a ride is running, paused or over. Unlike `PlayerStageType` it also has a value for the question about a new FTP.
 */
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

/** Commands from the ride's screen to the workout player. */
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
  /** Seconds by which the interval becomes longer; 0 to undo that. */
  duration: number
  /** Second of the workout that was on screen when the rider pressed the button. */
  requestedAtTick: number
  isWarmupExtendable: boolean
}

export interface IntensityChangeRequested {
  type: PlayerMessage.IntensityChangeRequested
  /** Change of the workout's intensity in percentage points. */
  percentChange: number
  /** New intensity of the workout in percent, from 1 to 999. */
  value: number
}

export interface CreateRampTestCooldown {
  type: PlayerMessage.CreateRampTestCooldown
  /** FTP in watts from which the target power of the cooldown is computed. */
  cooldownFtp: number
}

export interface FtpPromptResponse {
  type: PlayerMessage.FtpPromptResponse
  accept: boolean
  /** Offered FTP in watts. */
  recommendedFtp: number
}

/** Events that the workout player raises itself during a ride. */
export interface PlayerInternalEvent {
  type: 'END_TICK_REACHED' | 'RAMP_TEST_COOLDOWN_CREATED'
}

export enum CompletionType {
  /** The ride is over because the workout was ridden to its end. */
  EndTickReached = 0,
  /** The ride is over because the rider ended and saved it. */
  UserRequested = 1,
}

/** Tells whether a ride is running, paused or over. The object never changes: each change of the ride creates a new one. */
export interface StageRecord {
  readonly stage: PlayerStageType | null
  /** Set only if `stage` is `WorkoutComplete`. */
  readonly completionType: CompletionType | null
}
