import { AiFtpDetectionReason, type AiFtpModelVersion } from '../../enums/ai-ftp'

export type FtpChangeType = 'increase' | 'decrease' | 'not-changed'

/** A suggested change of the member's FTP. */
export interface FtpChangeData {
  current: number
  suggested: number
  changeType: FtpChangeType
  modelVersion: AiFtpModelVersion
}

/** Classifies a change of the FTP after rounding it to whole watts. */
export function ftpChangeTypeOf(current: number, suggested: number): FtpChangeType {
  const change = Math.round(suggested - current)
  if (change === 0) return 'not-changed'
  return change > 0 ? 'increase' : 'decrease'
}

export const ftpChange = (current: number, suggested: number, modelVersion: AiFtpModelVersion): FtpChangeData => ({
  current,
  suggested,
  modelVersion,
  changeType: ftpChangeTypeOf(current, suggested),
})

/**
 * True for the adjustments by 2 % that the web service makes after some rides. They don't count as detections, so the next detection
 * needn't wait.
 */
export const isTwoPercentChange = (reason: AiFtpDetectionReason | null | undefined): boolean =>
  reason === AiFtpDetectionReason.SpecialtyPhaseMaxedOutProgressionLevels || reason === AiFtpDetectionReason.UnexpectedWorkoutFailure
