import { type Message, MessageType, type Reply } from '../core/bus/message-type'
import type * as actions from './actions/all'
import type { SyncSettings } from './actions/run'

/** How urgent a request to the sync worker is. Uploads of rides come first, as until then only this computer has the ride. */
export enum SyncPriority {
  RideUpload = 0,
  High = 1,
  Normal = 2,
}

/** Types of all requests to the sync worker. They are answered with "success" or "error". */
export type SyncRequestType = { [T in MessageType]: Reply<T> extends Message<typeof MessageType.Simple> ? T : never }[MessageType]
type Fields<T extends SyncRequestType> = Omit<Message<T>, 'type'>

export interface SyncRequest<Parameters extends any[] = any[], T extends SyncRequestType = SyncRequestType> {
  readonly message: T
  /** Name of the request in the sync worker's log. */
  readonly label: string
  readonly action: keyof typeof actions
  readonly priority: SyncPriority
  /** Makes the content of the request's message from the parameters of the method that sends it. */
  fields(...parameters: Parameters): Fields<T>
  /** Makes the settings of the sync job from the content of the request's message. */
  settings(fields: Fields<T>): Omit<SyncSettings, 'member' | 'httpClient'>
  /** Milliseconds after which the request is answered with "error" if the sync job hasn't ended. The job goes on all the same. */
  limit(fields: Fields<T>): number
}

const request = <T extends SyncRequestType, Parameters extends any[] = []>(
  message: T,
  label: string,
  action: keyof typeof actions,
  priority: SyncPriority,
  more: Partial<Pick<SyncRequest<Parameters, T>, 'fields' | 'settings' | 'limit'>> = {},
): SyncRequest<Parameters, T> => ({
  message,
  label,
  action,
  priority,
  fields: () => ({}) as Fields<T>,
  settings: (fields) => fields,
  limit: () => 179_000,
  ...more,
})

const { RideUpload, High, Normal } = SyncPriority

/**
 * All requests that the sync worker accepts. Each is also a method of `SyncService` in the worker and of `SyncServiceProxy` in other
 * processes.
 */
export const syncRequests = {
  /** Fetches what a member needs first after signing in, such as the calendar of these weeks. */
  syncPrime: request(MessageType.SyncExecutePrime, 'Prime sync', 'PrimeSyncAction', High),
  syncFull: request(MessageType.SyncExecuteFull, 'Full sync', 'FullSyncAction', Normal),
  /** Synchronises the member's profile. */
  syncMember: request(MessageType.SyncMember, 'Member sync', 'MemberSyncAction', High, {
    fields: (timezoneUpdated = false) => ({ timezoneUpdated }),
  }),
  syncMemberSetting: request(MessageType.SyncMemberSetting, 'MemberSetting sync', 'MemberSettingSyncAction', Normal, {
    // `_highPriority` has no effect: all settings are sent with the same priority.
    fields: (id: string, _highPriority?: boolean) => ({ id }),
    settings: ({ id }) => ({ entityId: id }),
  }),
  syncWorkouts: request(MessageType.SyncExecuteWorkout, 'Workouts sync', 'WorkoutSyncAction', High),
  /** Fetches the descriptions of workouts in the member's language. */
  syncTranslations: request(MessageType.SyncTranslation, 'Translation sync', 'TranslationSyncAction', High),
  syncSurveyResponses: request(MessageType.SyncSurveyResponse, 'Survey response sync', 'SurveyResponseSyncAction', High),
  syncProgressionLevels: request(MessageType.SyncProgressionLevels, 'Progression levels sync', 'ProgressionLevelSyncAction', High),
  syncFitnessThresholds: request(MessageType.SyncFitnessThresholds, 'Fitness Thresholds sync', 'FitnessThresholdSyncAction', High),
  /** Planned activities with their metrics. */
  syncPlannedActivities: request(MessageType.SyncPlannedActivities, 'Planned activities sync', 'PlannedActivitiesSyncAction', High),
  syncCustomPlanPhases: request(MessageType.SyncCustomPlanPhases, 'Custom plan phases sync', 'CustomPlanPhasesSyncAction', High),

  /** Sends a ride that has just ended to the web service, and fetches the data that is derived from it. */
  syncPostRide: request(MessageType.SyncExecutePostRide, 'Post-ride sync', 'PostRideSyncAction', RideUpload, {
    fields: (workoutRecordId: string, ftpChanged = false, waitForCompletion = true) => ({
      workoutRecordId,
      ftpChanged,
      waitForCompletion,
    }),
    settings: ({ workoutRecordId }) => ({ entityId: workoutRecordId }),
    limit: () => 15_000,
  }),
  /**
   * Sends a single ride to the web service again, or fetches it from there if the service has a newer one. With `isOnlyFetched` it's never
   * sent, and also fetched if it's missing on this computer.
   */
  resyncRide: request(MessageType.SyncExecuteResyncRide, 'Re-sync ride', 'ResyncRideSyncAction', RideUpload, {
    fields: (workoutRecordId: string, timeout = 15_000, isOnlyFetched?: boolean) => ({ workoutRecordId, timeout, isOnlyFetched }),
    settings: ({ workoutRecordId, isOnlyFetched }) => ({ entityId: workoutRecordId, isOnlyFetched }),
    limit: ({ timeout }) => timeout,
  }),

  /** Packs the log files of the application and uploads them. */
  syncLogs: request(MessageType.SyncLogs, 'Logs sync', 'LogSyncAction', Normal),
  archiveLogs: request(MessageType.ArchiveLogs, 'Archive Logs', 'ArchiveOnlyLogsSyncAction', Normal),
  uploadArchivedLogs: request(MessageType.ArchiveUpload, 'Upload Archive Logs', 'ArchiveLogsSyncAction', Normal),
  /** Uploads archives of the application's data. Members make them on the support page. */
  syncAppDataZips: request(MessageType.SyncAppDataZips, 'App Data Zips sync', 'PushAppZipsSyncAction', Normal, {
    fields: (numRetries = 0) => ({ numRetries }),
  }),
  uploadBleTapes: request(MessageType.BleTapeUpload, 'Upload BLE tapes', 'BleTapeSyncAction', Normal, {
    fields: (rideIds: string[] = []) => ({ rideIds }),
  }),
}

export type SyncRequestName = keyof typeof syncRequests
export type SyncMethods = {
  /** A method for each request to the sync worker. It never throws, but answers false if the request failed or took too long. */
  [Name in SyncRequestName]: (...parameters: Parameters<(typeof syncRequests)[Name]['fields']>) => Promise<boolean>
}

abstract class Requests {
  abstract request(name: SyncRequestName, fields: object): Promise<boolean>

  static {
    for (const [name, { fields }] of Object.entries<SyncRequest>(syncRequests))
      Object.assign(Requests.prototype, {
        [name](this: Requests, ...parameters: unknown[]) {
          return this.request(name as SyncRequestName, fields(...parameters))
        },
      })
  }
}

/**
 * Base of `SyncService` and `SyncServiceProxy`. It has a method for each entry of `syncRequests`, which makes the message and calls
 * `request` with it.
 */
export const SyncRequestMethods = Requests as abstract new () => Requests & SyncMethods
