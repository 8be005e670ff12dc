import { changeFtp } from './members'
import { field, type Resources } from './resource'
import type { Store } from './store'
import type { Switches } from './switches'

/** Why there is no estimate now. */
enum Unavailable {
  InsufficientData = 2,
  FtpChangedTooRecently = 3,
}

/** Why no estimate follows a ride. */
const cannotUse = 0
/** The sources of an FTP that the member got from here, by the numbers of the FTP history. */
const estimated = [2, 9, 12, 13, 14, 15]
const pause = 14 * 86_400_000
const replacementWorkout = 115751

/** Estimates of the FTP from rides: always 2 % above the present one, once in two weeks. */
export function ftpResources(store: Store, switches: () => Switches, now: () => number): Resources {
  const document = (member: number) => store.one('member', member, member)!
  const detection = (member: number) => ({
    ftp: Math.round(document(member).ftp * 1.02),
    projectedProgressionLevels: store.all('progressionLevel', member).map(({ id, progressionLevel }) => ({
      progressionId: id,
      previousDisplayLevel: progressionLevel,
      displayFinalLevel: Math.max(1, progressionLevel - 0.2),
    })),
    aiFtpDetectionModelVersion: 0,
  })
  const eligibility = (member: number) => {
    if (switches().scene === 'no-ftp-estimate') {
      return { can: false, reason: Unavailable.InsufficientData, additionalData: { currentCount: 4, requiredCount: 10 } }
    }
    const { ftpSource, ftpUpdated } = document(member)
    const next = Date.parse(ftpUpdated) + pause
    if (!estimated.includes(ftpSource) || next <= now()) return { can: true, reason: null, additionalData: null }
    const additionalData = { lastChanged: ftpUpdated, nextAiFtpAvailability: new Date(next).toISOString() }
    return { can: false, reason: Unavailable.FtpChangedTooRecently, additionalData }
  }
  const accept = (member: number, ftp: number, source: number) => {
    changeFtp(store, member, now(), ftp, source)
    return ftp
  }
  const noUpdates = { activityUpdates: [], annotationUpdates: [] }

  return {
    'GET v3/ai-ftp-detection': ({ member }) => detection(member),
    'GET v3/ai-ftp-detection/can-use-ai-ftp': ({ member }) => eligibility(member),
    'GET v3/ai-ftp-detection/ai-ftp-eligible': ({ member }) => eligibility(member),
    'GET v3/ai-ftp-detection/ai-ftp-raw': ({ member }) => detection(member),
    'GET v3/ai-ftp-detection/has-sufficient-rides': () => ({ can: switches().scene !== 'no-ftp-estimate' }),
    'GET v3/ai-ftp-detection/decrease-ftp': ({ member }) => ({ ftp: Math.round(document(member).ftp * 0.95) }),
    'POST v3/ai-ftp-detection/accept-ftp': ({ member, body }) => accept(member, detection(member).ftp, field(body, 'source')),
    'POST v3/ai-ftp-detection/accept-unviewed-ftp': ({ member, body }) => accept(member, field(body, 'ftp'), field(body, 'source')),
    'POST v3/ai-ftp-detection/mark-ftp-model-viewed': () => undefined,
    'POST v3/ai-ftp-detection/adapt-activities': ({ body }) => ({
      workoutId: replacementWorkout,
      plannedActivityId: body.plannedActivityId,
      updatedActivities: [],
    }),
    'POST v3/ai-ftp-detection/post-workout-detection': ({ member }) => {
      const { can, ...details } = eligibility(member)
      return can
        ? { detection: { detection: detection(member), reason: 0 }, detectionUnavailableReason: null, details: null }
        : { detection: null, detectionUnavailableReason: cannotUse, details }
    },
    // These two are read in the usual form, though their body speaks of another.
    'PUT v3/ai-ftp-detection/enable-auto-ai-ftp': () => noUpdates,
    'PUT v3/ai-ftp-detection/disable-auto-ai-ftp': () => noUpdates,
  }
}
