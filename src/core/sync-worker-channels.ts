/** Between the main process and the sync worker. */

/** An answer at the worker's start: is it the one that its window runs? */
export const SYNC_WORKER_STARTED_CHANNEL = 'sync-worker-started'
/** The worker takes requests from now on. */
export const SYNC_WORKER_READY_CHANNEL = 'sync-worker-ready'
/** The worker couldn't start. */
export const SYNC_WORKER_FAILED_CHANNEL = 'sync-worker-failed'
/** Carries a `SyncWorkerShutdown` each way. */
export const SYNC_WORKER_SHUTDOWN_CHANNEL = 'sync-worker-shutdown'

/** "drain" asks the worker to finish what it has begun, "drained" tells that it has. The id belongs to one such request. */
export interface SyncWorkerShutdown {
  id: number
  phase: 'drain' | 'drained'
}
