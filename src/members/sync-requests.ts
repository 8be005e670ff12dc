import { token } from '../core/services'
import type { SyncMethods } from '../sync/requests'

/** What the sync worker can be asked for, from any process. */
export interface SyncRequests extends SyncMethods {
  /** Ends what is underway. */
  cancel(reason: string): void
}

export const ISyncService = token<SyncRequests>('ISyncService')
