/** Why a member's FTP (functional threshold power) can't be detected now. */
export enum AiFtpUnavailableReason {
  Error = 0,
  InvalidDateOfBirth = 1,
  InsufficientData = 2,
  FtpChangedTooRecently = 3,
  FtpDetectionViewedTooRecently = 4,
  InvalidWeight = 5,
  AiFtpDelayed = 6,
}

/** Why the web service didn't check after a ride whether the member has a new FTP (functional threshold power). */
export enum DetectionUnavailableReason {
  CannotUseAiFtp = 0,
  WorkoutWasCutShort = 1,
  AchievableWorkoutFailedButLevelsAbove2 = 2,
  HardWorkoutFailed = 3,
  InSpecialtyPhase = 4,
  Unspecified = 5,
}

/** Why the application offers after a ride to detect the member's FTP (functional threshold power). */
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
