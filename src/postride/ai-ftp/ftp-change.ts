import { AiFtpDetectionReason, type AiFtpModelVersion } from '../../enums/ai-ftp'

export type FtpChangeType = 'increase' | 'decrease' | 'not-changed'

/** A change of the member's FTP that the web service suggests. */
export interface FtpChangeData {
  current: number
  suggested: number
  changeType: FtpChangeType
  modelVersion: AiFtpModelVersion
}

/** Returns how a suggested FTP differs from the member's present one, after rounding both to whole watts. */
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
 * True if the web service has only adjusted the FTP by 2 %, as it does after some rides. That doesn't count as a detection, so the next
 * detection needn't wait.
 */
export const isTwoPercentChange = (reason: AiFtpDetectionReason | null | undefined): boolean =>
  reason === AiFtpDetectionReason.SpecialtyPhaseMaxedOutProgressionLevels || reason === AiFtpDetectionReason.UnexpectedWorkoutFailure
