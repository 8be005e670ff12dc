import type { DateTime } from 'luxon'
import { clamp, roundTo, safeDivide } from '../../domain/helpers/numbers'
import { AiFtpDetectionReason, AiFtpUnavailableReason, DetectionUnavailableReason } from '../../enums/ai-ftp'
import type { AiFtpUnavailable, PostWorkoutDetection } from './detection'
import { isTwoPercentChange } from './ftp-change'

/** When members want to be reminded of a new FTP. */
export enum AiFtpReminderDelay {
  NextWorkout = 1,
  OneWeek = 2,
  TwoWeeks = 3,
}

export const reminderDays = {
  [AiFtpReminderDelay.NextWorkout]: 0,
  [AiFtpReminderDelay.OneWeek]: 7,
  [AiFtpReminderDelay.TwoWeeks]: 14,
}

interface Wishes {
  /** The day from which the member wants to be reminded. */
  delay: DateTime | null
  now: DateTime
  delayAfterNextWorkout: boolean
  /** The member has the role that simulates the AI's choices, and can't decide here. */
  isSimulation: boolean
}

/** Decides what the summary of a ride shows about the detection of an FTP. */
export function offerAfterRide(check: PostWorkoutDetection | null, { delay, now, delayAfterNextWorkout, isSimulation }: Wishes) {
  const { detection: found, detectionUnavailableReason, details } = check ?? {}
  const hasDetection = Boolean(found?.detection)
  const isPutOff = delayAfterNextWorkout || (delay !== null && now < delay)
  const isAdjustment = isTwoPercentChange(found?.reason)
  const isKeptForLater = found?.reason === AiFtpDetectionReason.SpecialtyPhaseItWasTime
  const isInSpecialtyPhase = isKeptForLater || detectionUnavailableReason === DetectionUnavailableReason.InSpecialtyPhase
  const isOffered = hasDetection && !isSimulation && !isPutOff && !isKeptForLater && !isAdjustment
  const { InsufficientData, InvalidDateOfBirth, InvalidWeight } = AiFtpUnavailableReason
  const { reason, additionalData } = (!hasDetection && details) || {}
  const nextAvailability = isInSpecialtyPhase ? undefined : additionalData?.nextAiFtpAvailability
  return {
    isOffered,
    /** Whether there's a "Next" button. It's missing while the member has to decide about the offer. */
    canGoOn: !isOffered || isInSpecialtyPhase,
    /** The "Next" button opens a small adjustment of the FTP. */
    leadsToAdjustment: isAdjustment && hasDetection,
    isLast: isPutOff && !isSimulation,
    /** Shows when the member will be reminded. Hidden when no detection is possible any longer. */
    isReminderShown: isPutOff && !isKeptForLater && !isAdjustment && !nextAvailability,
    isInSpecialtyPhase,
    nextAvailability,
    missingRides: reason === InsufficientData ? rideProgress(additionalData) : undefined,
    needsBiometrics: reason === InvalidDateOfBirth || reason === InvalidWeight,
  }
}

/** Counts the rides that are missing until an FTP can be detected. Undefined when the service hasn't sent any numbers. */
export function rideProgress(details: AiFtpUnavailable['additionalData']) {
  const { currentCount, requiredCount } = details ?? {}
  if (currentCount === undefined || requiredCount === undefined) return undefined
  // Shows at least one missing ride: the service may refuse a detection although its count is complete.
  const progress = clamp(roundTo(safeDivide(currentCount, requiredCount), 2), 0, 1)
  return { currentCount, requiredCount, progress, remaining: Math.max(1, requiredCount - currentCount) }
}
