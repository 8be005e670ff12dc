import { type Message, MessageType, type Reply } from '../core/bus/message-type'
import type * as actions from './actions/all'
import type { SyncSettings } from './actions/run'

/** A ride that nobody else has goes before everything that can be had again. */
export enum SyncPriority {
  RideUpload = 0,
  High = 1,
  Normal = 2,
}

/** All messages that are answered with "success" or "error". */
export type SyncRequestType = { [T in MessageType]: Reply<T> extends Message<typeof MessageType.Simple> ? T : never }[MessageType]
type Fields<T extends SyncRequestType> = Omit<Message<T>, 'type'>

export interface SyncRequest<Parameters extends any[] = any[], T extends SyncRequestType = SyncRequestType> {
  readonly message: T
  /** In the worker's log. */
  readonly label: string
  readonly action: keyof typeof actions
  readonly priority: SyncPriority
  /** What the message carries. */
  fields(...parameters: Parameters): Fields<T>
  /** What the action is told of that. */
  settings(fields: Fields<T>): Omit<SyncSettings, 'member' | 'httpClient'>
  /** Milliseconds until the answer is "error". What was asked for is done all the same. */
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

/** All that the sync worker can be asked to synchronise. Its service and everyone's `SyncServiceProxy` have a method for each. */
export const syncRequests = {
  /** What a member needs first after signing in. */
  syncPrime: request(MessageType.SyncExecutePrime, 'Prime sync', 'PrimeSyncAction', High),
  syncFull: request(MessageType.SyncExecuteFull, 'Full sync', 'FullSyncAction', Normal),
  /** Brings the member's profile here and at the web service into step. */
  syncMember: request(MessageType.SyncMember, 'Member sync', 'MemberSyncAction', High, {
    fields: (timezoneUpdated = false) => ({ timezoneUpdated }),
  }),
  syncMemberSetting: request(MessageType.SyncMemberSetting, 'MemberSetting sync', 'MemberSettingSyncAction', Normal, {
    // All have the same priority, whatever the caller wishes.
    fields: (id: string, _highPriority?: boolean) => ({ id }),
    settings: ({ id }) => ({ entityId: id }),
  }),
  syncWorkouts: request(MessageType.SyncExecuteWorkout, 'Workouts sync', 'WorkoutSyncAction', High),
  /** Fetches the texts of workouts in the member's language. */
  syncTranslations: request(MessageType.SyncTranslation, 'Translation sync', 'TranslationSyncAction', High),
  syncSurveyResponses: request(MessageType.SyncSurveyResponse, 'Survey response sync', 'SurveyResponseSyncAction', High),
  syncProgressionLevels: request(MessageType.SyncProgressionLevels, 'Progression levels sync', 'ProgressionLevelSyncAction', High),
  syncFitnessThresholds: request(MessageType.SyncFitnessThresholds, 'Fitness Thresholds sync', 'FitnessThresholdSyncAction', High),
  /** With their metrics. */
  syncPlannedActivities: request(MessageType.SyncPlannedActivities, 'Planned activities sync', 'PlannedActivitiesSyncAction', High),
  syncCustomPlanPhases: request(MessageType.SyncCustomPlanPhases, 'Custom plan phases sync', 'CustomPlanPhasesSyncAction', High),

  /** Sends a ride that has just ended, and fetches what the service makes of it. */
  syncPostRide: request(MessageType.SyncExecutePostRide, 'Post-ride sync', 'PostRideSyncAction', RideUpload, {
    fields: (workoutRecordId: string, ftpChanged = false, waitForCompletion = true) => ({
      workoutRecordId,
      ftpChanged,
      waitForCompletion,
    }),
    settings: ({ workoutRecordId }) => ({ entityId: workoutRecordId }),
    limit: () => 15_000,
  }),
  /** Sends one ride to the web service and reads it again. */
  resyncRide: request(MessageType.SyncExecuteResyncRide, 'Re-sync ride', 'ResyncRideSyncAction', RideUpload, {
    fields: (workoutRecordId: string, timeout = 15_000) => ({ workoutRecordId, timeout }),
    settings: ({ workoutRecordId }) => ({ entityId: workoutRecordId }),
    limit: ({ timeout }) => timeout,
  }),

  /** Packs the member's logs and sends them. */
  syncLogs: request(MessageType.SyncLogs, 'Logs sync', 'LogSyncAction', Normal),
  archiveLogs: request(MessageType.ArchiveLogs, 'Archive Logs', 'ArchiveOnlyLogsSyncAction', Normal),
  uploadArchivedLogs: request(MessageType.ArchiveUpload, 'Upload Archive Logs', 'ArchiveLogsSyncAction', Normal),
  /** Uploads the archives that the support page has made of the data directory. */
  syncAppDataZips: request(MessageType.SyncAppDataZips, 'App Data Zips sync', 'PushAppZipsSyncAction', Normal, {
    fields: (numRetries = 0) => ({ numRetries }),
  }),
  uploadBleTapes: request(MessageType.BleTapeUpload, 'Upload BLE tapes', 'BleTapeSyncAction', Normal, {
    fields: (rideIds: string[] = []) => ({ rideIds }),
  }),
}

export type SyncRequestName = keyof typeof syncRequests
export type SyncMethods = {
  /** Never fails: false means that it didn't happen, or not in time. */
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

/** The base of both ends: its methods come from the table, and hand on what the message carries. */
export const SyncRequestMethods = Requests as abstract new () => Requests & SyncMethods
