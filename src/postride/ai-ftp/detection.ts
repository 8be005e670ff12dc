import type { ProjectedLevel } from '../../domain/progression/zones'
import type { AiFtpDetectionReason, AiFtpModelVersion, AiFtpUnavailableReason, DetectionUnavailableReason } from '../../enums/ai-ftp'

/** An FTP that the web service has found, and the member's levels under it. */
export interface FtpDetection {
  ftp: number
  projectedProgressionLevels: ProjectedLevel[]
  aiFtpDetectionModelVersion: AiFtpModelVersion
}

/** Why no FTP can be detected. Which details come with it depends on the reason. */
export interface AiFtpUnavailable {
  reason: AiFtpUnavailableReason
  additionalData?: {
    /** Rides with which an FTP could be detected, and how many that takes. */
    currentCount?: number
    requiredCount?: number
    /** UTC, as all times here. */
    nextAiFtpAvailability?: string
    lastChanged?: string
    lastViewed?: string
    detection?: FtpDetection
  } | null
}

/** The web service's answer to a ride and what its rider said about it. */
export interface PostWorkoutDetection {
  /** Missing when no detection is offered. */
  detection?: { reason: AiFtpDetectionReason; detection: FtpDetection | null } | null
  detectionUnavailableReason?: DetectionUnavailableReason | null
  details?: AiFtpUnavailable | null
}
