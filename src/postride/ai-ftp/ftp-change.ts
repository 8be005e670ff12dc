import { AiFtpDetectionReason, type AiFtpModelVersion } from '../../enums/ai-ftp'

export type FtpChangeType = 'increase' | 'decrease' | 'not-changed'

/** What would become of the member's FTP. */
export interface FtpChangeData {
  current: number
  suggested: number
  changeType: FtpChangeType
  modelVersion: AiFtpModelVersion
}

/** In whole watts. */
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

/** The web service adjusts the FTP by 2 % after some rides. That's no detection: the next one doesn't have to wait for it. */
export const isTwoPercentChange = (reason: AiFtpDetectionReason | null | undefined): boolean =>
  reason === AiFtpDetectionReason.SpecialtyPhaseMaxedOutProgressionLevels || reason === AiFtpDetectionReason.UnexpectedWorkoutFailure
