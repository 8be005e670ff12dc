import type { ProjectedLevel } from '../../domain/progression/zones'
import type { AiFtpDetectionReason, AiFtpModelVersion, AiFtpUnavailableReason, DetectionUnavailableReason } from '../../enums/ai-ftp'

/** An FTP that the web service has detected, with the member's level in each training zone if they accept it. */
export interface FtpDetection {
  ftp: number
  projectedProgressionLevels: ProjectedLevel[]
  aiFtpDetectionModelVersion: AiFtpModelVersion
}

/** The reason why no FTP can be detected, with details that depend on it. */
export interface AiFtpUnavailable {
  reason: AiFtpUnavailableReason
  additionalData?: {
    /** Number of the member's rides from which an FTP can be detected, followed by the number that is required. */
    currentCount?: number
    requiredCount?: number
    /** Time at which an FTP can be detected again. Like all times that the web service sends here, it's in UTC. */
    nextAiFtpAvailability?: string
    lastChanged?: string
    lastViewed?: string
    detection?: FtpDetection
  } | null
}

/** The web service's answer to the question whether a ride has led to a new FTP. */
export interface PostWorkoutDetection {
  /** The detected FTP, and why the web service has looked for it. Missing when the member is offered no new FTP. */
  detection?: { reason: AiFtpDetectionReason; detection: FtpDetection | null } | null
  detectionUnavailableReason?: DetectionUnavailableReason | null
  details?: AiFtpUnavailable | null
}
