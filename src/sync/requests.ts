import { type Message, MessageType, type Reply } from '../core/bus/message-type'
import type * as actions from './actions/all'
import type { SyncSettings } from './actions/run'

/** Priority of a request. Uploads of rides come first, as until then only this computer has the ride. */
export enum SyncPriority {
  RideUpload = 0,
  High = 1,
  Normal = 2,
}

/** Types of all messages that are answered with "success" or "error". */
export type SyncRequestType = { [T in MessageType]: Reply<T> extends Message<typeof MessageType.Simple> ? T : never }[MessageType]
type Fields<T extends SyncRequestType> = Omit<Message<T>, 'type'>

export interface SyncRequest<Parameters extends any[] = any[], T extends SyncRequestType = SyncRequestType> {
  readonly message: T
  /** Name of the request in the worker's log. */
  readonly label: string
  readonly action: keyof typeof actions
  readonly priority: SyncPriority
  /** Makes the message's fields from the parameters of the method. */
  fields(...parameters: Parameters): Fields<T>
  /** Makes the settings of the action's run from the message's fields. */
  settings(fields: Fields<T>): Omit<SyncSettings, 'member' | 'httpClient'>
  /** Milliseconds until the request is answered with "error". The action goes on all the same. */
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

/** All requests that the sync worker accepts. `SyncService` and `SyncServiceProxy` have a method for each. */
export const syncRequests = {
  /** Fetches what a member needs first after signing in. */
  syncPrime: request(MessageType.SyncExecutePrime, 'Prime sync', 'PrimeSyncAction', High),
  syncFull: request(MessageType.SyncExecuteFull, 'Full sync', 'FullSyncAction', Normal),
  /** Synchronises the member's profile. */
  syncMember: request(MessageType.SyncMember, 'Member sync', 'MemberSyncAction', High, {
    fields: (timezoneUpdated = false) => ({ timezoneUpdated }),
  }),
  syncMemberSetting: request(MessageType.SyncMemberSetting, 'MemberSetting sync', 'MemberSettingSyncAction', Normal, {
    // All settings are sent with the same priority, whatever the caller wishes.
    fields: (id: string, _highPriority?: boolean) => ({ id }),
    settings: ({ id }) => ({ entityId: id }),
  }),
  syncWorkouts: request(MessageType.SyncExecuteWorkout, 'Workouts sync', 'WorkoutSyncAction', High),
  /** Fetches the texts of workouts in the member's language. */
  syncTranslations: request(MessageType.SyncTranslation, 'Translation sync', 'TranslationSyncAction', High),
  syncSurveyResponses: request(MessageType.SyncSurveyResponse, 'Survey response sync', 'SurveyResponseSyncAction', High),
  syncProgressionLevels: request(MessageType.SyncProgressionLevels, 'Progression levels sync', 'ProgressionLevelSyncAction', High),
  syncFitnessThresholds: request(MessageType.SyncFitnessThresholds, 'Fitness Thresholds sync', 'FitnessThresholdSyncAction', High),
  /** Planned activities with their metrics. */
  syncPlannedActivities: request(MessageType.SyncPlannedActivities, 'Planned activities sync', 'PlannedActivitiesSyncAction', High),
  syncCustomPlanPhases: request(MessageType.SyncCustomPlanPhases, 'Custom plan phases sync', 'CustomPlanPhasesSyncAction', High),

  /** Sends a ride that has just ended, and fetches what the web service makes of it. */
  syncPostRide: request(MessageType.SyncExecutePostRide, 'Post-ride sync', 'PostRideSyncAction', RideUpload, {
    fields: (workoutRecordId: string, ftpChanged = false, waitForCompletion = true) => ({
      workoutRecordId,
      ftpChanged,
      waitForCompletion,
    }),
    settings: ({ workoutRecordId }) => ({ entityId: workoutRecordId }),
    limit: () => 15_000,
  }),
  /** Sends one ride to the web service and fetches it again. */
  resyncRide: request(MessageType.SyncExecuteResyncRide, 'Re-sync ride', 'ResyncRideSyncAction', RideUpload, {
    fields: (workoutRecordId: string, timeout = 15_000) => ({ workoutRecordId, timeout }),
    settings: ({ workoutRecordId }) => ({ entityId: workoutRecordId }),
    limit: ({ timeout }) => timeout,
  }),

  /** Packs the member's logs and uploads them. */
  syncLogs: request(MessageType.SyncLogs, 'Logs sync', 'LogSyncAction', Normal),
  archiveLogs: request(MessageType.ArchiveLogs, 'Archive Logs', 'ArchiveOnlyLogsSyncAction', Normal),
  uploadArchivedLogs: request(MessageType.ArchiveUpload, 'Upload Archive Logs', 'ArchiveLogsSyncAction', Normal),
  /** Uploads archives of the data directory, which the support page has made. */
  syncAppDataZips: request(MessageType.SyncAppDataZips, 'App Data Zips sync', 'PushAppZipsSyncAction', Normal, {
    fields: (numRetries = 0) => ({ numRetries }),
  }),
  uploadBleTapes: request(MessageType.BleTapeUpload, 'Upload BLE tapes', 'BleTapeSyncAction', Normal, {
    fields: (rideIds: string[] = []) => ({ rideIds }),
  }),
}

export type SyncRequestName = keyof typeof syncRequests
export type SyncMethods = {
  /** Never throws: false means that the request failed or took too long. */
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

/** Base of `SyncService` and `SyncServiceProxy`. Its methods come from `syncRequests`, and pass their message's fields to `request`. */
export const SyncRequestMethods = Requests as abstract new () => Requests & SyncMethods
