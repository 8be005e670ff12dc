import type { ProjectedLevel } from '../../domain/progression/zones'
import type { AiFtpDetectionReason, AiFtpModelVersion, AiFtpUnavailableReason, DetectionUnavailableReason } from '../../enums/ai-ftp'

/** An FTP that the web service has detected, with the levels that the member would have under it. */
export interface FtpDetection {
  ftp: number
  projectedProgressionLevels: ProjectedLevel[]
  aiFtpDetectionModelVersion: AiFtpModelVersion
}

/** Why no FTP can be detected. Which details are set depends on the reason. */
export interface AiFtpUnavailable {
  reason: AiFtpUnavailableReason
  additionalData?: {
    /** Number of rides that the detection can use, and the number that it needs. */
    currentCount?: number
    requiredCount?: number
    /** Time in UTC, like all times in this object. */
    nextAiFtpAvailability?: string
    lastChanged?: string
    lastViewed?: string
    detection?: FtpDetection
  } | null
}

/** The web service's check for a new FTP after a ride and its survey. */
export interface PostWorkoutDetection {
  /** The detected FTP, and why the web service has looked for it. Missing when no detection is offered. */
  detection?: { reason: AiFtpDetectionReason; detection: FtpDetection | null } | null
  detectionUnavailableReason?: DetectionUnavailableReason | null
  details?: AiFtpUnavailable | null
}
