import type { DateTime } from 'luxon'
import { clamp, roundTo, safeDivide } from '../../domain/helpers/numbers'
import { AiFtpDetectionReason, AiFtpUnavailableReason, DetectionUnavailableReason } from '../../enums/ai-ftp'
import type { AiFtpUnavailable, PostWorkoutDetection } from './detection'
import { isTwoPercentChange } from './ftp-change'

/** When members want to be asked again. */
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
  /** The day on which the member wants to be asked again. */
  delay: DateTime | null
  now: DateTime
  delayAfterNextWorkout: boolean
  /** The member simulates the AI's choices, and decides nothing here. */
  isSimulation: boolean
}

/** What the page after a ride shows of the detection. */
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
    /** Otherwise the member decides about the offer first. */
    canGoOn: !isOffered || isInSpecialtyPhase,
    /** The way on leads over a small change of the FTP. */
    leadsToAdjustment: isAdjustment && hasDetection,
    isLast: isPutOff && !isSimulation,
    /** It says that a detection is possible, which may have changed since the member has put it off. */
    isReminderShown: isPutOff && !isKeptForLater && !isAdjustment && !nextAvailability,
    isInSpecialtyPhase,
    nextAvailability,
    missingRides: reason === InsufficientData ? rideProgress(additionalData) : undefined,
    needsBiometrics: reason === InvalidDateOfBirth || reason === InvalidWeight,
  }
}

/** How many rides are missing until an FTP can be detected. Undefined when nobody has counted them. */
export function rideProgress(details: AiFtpUnavailable['additionalData']) {
  const { currentCount, requiredCount } = details ?? {}
  if (currentCount === undefined || requiredCount === undefined) return undefined
  // The service may count in another way than it decides.
  const progress = clamp(roundTo(safeDivide(currentCount, requiredCount), 2), 0, 1)
  return { currentCount, requiredCount, progress, remaining: Math.max(1, requiredCount - currentCount) }
}
