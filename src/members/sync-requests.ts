import { token } from '../core/services'
import type { SyncMethods } from '../sync/requests'

/** What any process can ask of the sync worker, the process that exchanges data with the web service. */
export interface SyncRequests extends SyncMethods {
  /** Cancels the running sync. */
  cancel(reason: string): void
}

export const ISyncService = token<SyncRequests>('ISyncService')
