/** Why a member can't have their FTP detected now. */
export enum AiFtpUnavailableReason {
  Error = 0,
  InvalidDateOfBirth = 1,
  InsufficientData = 2,
  FtpChangedTooRecently = 3,
  FtpDetectionViewedTooRecently = 4,
  InvalidWeight = 5,
  AiFtpDelayed = 6,
}

/** Why the web service didn't look for a new FTP after a ride. */
export enum DetectionUnavailableReason {
  CannotUseAiFtp = 0,
  WorkoutWasCutShort = 1,
  AchievableWorkoutFailedButLevelsAbove2 = 2,
  HardWorkoutFailed = 3,
  InSpecialtyPhase = 4,
  Unspecified = 5,
}

/** Why an FTP detection is offered after a ride. */
export enum AiFtpDetectionReason {
  ItWasTime = 0,
  MaxedOutProgressionLevels = 1,
  UnexpectedWorkoutFailure = 2,
  SpecialtyPhaseMaxedOutProgressionLevels = 3,
  SpecialtyPhaseItWasTime = 4,
}

export enum AiFtpModelVersion {
  V1 = 0,
  V2 = 1,
  None = 2,
}
