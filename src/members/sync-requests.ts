import { token } from '../core/services'

/** What the members' services ask of the sync worker, which may be in another process. */
export interface SyncRequests {
  /** Brings the member's profile here and at the web service into step. Never fails: false means that it didn't happen. */
  syncMember(timezoneUpdated?: boolean): Promise<boolean>
  /** The same for one setting. */
  syncMemberSetting(key: string, highPriority?: boolean): Promise<boolean>
  /** Fetches the texts of workouts in the member's language. */
  syncTranslations(): Promise<boolean>
  /** Sends one ride to the web service and reads it again. The worker may take this many milliseconds for it. */
  resyncRide(workoutRecordId: string, timeout?: number): Promise<boolean>
  /** Ends what is underway. */
  cancel(reason: string): void
}

export const ISyncService = token<SyncRequests>('ISyncService')
