import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { awaitWithTimeout } from '../../core/clock'
import { describeErrorMessage } from '../../core/logging/errors'
import type { SyncService } from './sync-service'

/** In milliseconds; who waits longer for a ride gets "error", and the ride is sent all the same. */
const rideLimit = 15_000

/** Lets all processes ask the service. They are answered "success", "error" or "error: " and the reason. */
export function answerRequests(messageBus: MessageBus, sync: SyncService) {
  /** `about` follows the answer. */
  function on<T extends MessageType>(type: T, work: (message: Message<T>) => Promise<unknown>, about = (_: Message<T>) => '') {
    const answerTo = async (message: Message<T>) => {
      try {
        sync.requireMember()
        return ((await work(message)) === false ? 'error' : 'success') + about(message)
      } catch (error) {
        return `error: ${describeErrorMessage(error)}`
      }
    }
    messageBus.subscribe(type, async (message, reply?: (answer: any) => void) => {
      const answer = await answerTo(message)
      reply?.({ type: MessageType.Simple, message: answer } satisfies Message)
    })
  }
  const inTime = async (work: Promise<boolean>, timeout = rideLimit) => (await awaitWithTimeout(work, timeout)) && work

  on(MessageType.SyncExecutePrime, () => sync.syncPrime())
  on(MessageType.SyncExecuteFull, () => sync.syncFull())
  on(MessageType.SyncMember, ({ timezoneUpdated }) => sync.syncMember(timezoneUpdated))
  on(
    MessageType.SyncMemberSetting,
    ({ id }) => sync.syncMemberSetting(id),
    ({ id }) => `:${id}`,
  )
  on(MessageType.SyncExecuteWorkout, () => sync.syncWorkouts())
  on(MessageType.SyncTranslation, () => sync.syncTranslations())
  on(MessageType.SyncSurveyResponse, () => sync.syncSurveyResponses())
  on(MessageType.SyncProgressionLevels, () => sync.syncProgressionLevels())
  on(MessageType.SyncFitnessThresholds, () => sync.syncFitnessThresholds())
  on(MessageType.SyncCustomPlanPhases, () => sync.syncCustomPlanPhases())
  on(MessageType.SyncLogs, () => sync.syncLogs())
  on(MessageType.ArchiveLogs, () => sync.archiveLogs())
  on(MessageType.ArchiveUpload, () => sync.uploadArchivedLogs())
  on(MessageType.SyncAppDataZips, ({ numRetries }) => sync.syncAppDataZips(numRetries))
  on(MessageType.BleTapeUpload, ({ rideIds }) => sync.uploadBleTapes(rideIds))
  on(MessageType.SyncExecutePostRide, async ({ workoutRecordId, waitForCompletion }) => {
    const sent = sync.syncPostRide(workoutRecordId)
    return waitForCompletion ? inTime(sent) : undefined
  })
  on(
    MessageType.SyncExecuteResyncRide,
    ({ workoutRecordId, timeout }) => inTime(sync.resyncRide(workoutRecordId), timeout),
    ({ workoutRecordId }) => `:${workoutRecordId}`,
  )
  on(MessageType.SyncAcquireWorkoutStart, ({ holdId }) => sync.acquireWorkoutStart(holdId))
  on(MessageType.SyncReleaseWorkoutStart, ({ holdId, completedRideId }) => sync.releaseWorkoutStart(holdId, completedRideId))
}
