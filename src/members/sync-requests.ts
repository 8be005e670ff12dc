import { token } from '../core/services'
import type { SyncMethods } from '../sync/requests'

/** Requests to the sync worker, from any process. */
export interface SyncRequests extends SyncMethods {
  /** Cancels the running sync. */
  cancel(reason: string): void
}

export const ISyncService = token<SyncRequests>('ISyncService')
