import { DateTime } from 'luxon'
import { trainingZones } from '../../domain/progression/zone-levels'
import type { ProjectedLevel } from '../../domain/progression/zones'
import { AiFtpModelVersion, AiFtpUnavailableReason } from '../../enums/ai-ftp'
import { ProgressionId } from '../../enums/progression'
import type { AiFtpUnavailable } from './detection'
import { type FtpChangeType, ftpChange } from './ftp-change'

/** Returns a random whole number from `least` to `most`, both inclusive. */
const anyOf = (least: number, most: number) => least + Math.floor(Math.random() * (most - least + 1))

const levels = (previous: () => number, final: (zone: ProgressionId) => number): ProjectedLevel[] =>
  trainingZones.map((progressionId) => ({ progressionId, previousDisplayLevel: previous(), displayFinalLevel: final(progressionId) }))

const nearTheTop = () =>
  levels(
    () => anyOf(1, 8),
    (zone) => (zone === ProgressionId.VO2Max ? 9.7 : anyOf(1, 8)),
  )

/**
 * Random sample levels in the training zones, which administrators see instead of the web service's. They stay the same until the window
 * closes.
 */
export const sampleLevels = {
  changed: levels(
    () => anyOf(1, 10),
    () => anyOf(1, 10),
  ),
  fromOne: levels(
    () => 1,
    () => anyOf(1, 10),
  ),
  nearTheTop: nearTheTop(),
  othersNearTheTop: nearTheTop(),
}

/** Returns a random new FTP for previews, which differs from the current one by at most half. */
export function sampleChange(current: number, changeType: FtpChangeType) {
  const step = anyOf(0, Math.ceil(current / 2))
  return ftpChange(current, current + { increase: step, decrease: -step, 'not-changed': 0 }[changeType], AiFtpModelVersion.V1)
}

const { InvalidDateOfBirth, InsufficientData, FtpChangedTooRecently, FtpDetectionViewedTooRecently } = AiFtpUnavailableReason

export function sampleUnavailable(
  reason: AiFtpUnavailableReason = [InvalidDateOfBirth, InsufficientData, FtpChangedTooRecently, FtpDetectionViewedTooRecently][
    anyOf(0, 3)
  ]!,
): AiFtpUnavailable {
  const daysFromNow = (days: number) => DateTime.utc().plus({ days }).toISO()
  const last = daysFromNow(-anyOf(0, 28))
  const nextAiFtpAvailability = daysFromNow(anyOf(0, 28))
  const detection = { ftp: 42, projectedProgressionLevels: sampleLevels.changed, aiFtpDetectionModelVersion: AiFtpModelVersion.V1 }
  const details: Partial<Record<AiFtpUnavailableReason, AiFtpUnavailable['additionalData']>> = {
    [InsufficientData]: { currentCount: anyOf(0, 42), requiredCount: 42 },
    [FtpChangedTooRecently]: { lastChanged: last, nextAiFtpAvailability },
    [FtpDetectionViewedTooRecently]: { detection, lastViewed: last, nextAiFtpAvailability },
  }
  return { reason, additionalData: details[reason] }
}
