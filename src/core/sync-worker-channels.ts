/** The IPC channels between the main process and the sync worker. */

/** A value that the worker reads at its start: true if its window still uses this worker, so that it may begin. */
export const SYNC_WORKER_STARTED_CHANNEL = 'sync-worker-started'
/** Tells the main process that the worker now accepts requests. */
export const SYNC_WORKER_READY_CHANNEL = 'sync-worker-ready'
/** Tells the main process that the worker couldn't start. */
export const SYNC_WORKER_FAILED_CHANNEL = 'sync-worker-failed'
/** Carries a `SyncWorkerShutdown` in both directions. */
export const SYNC_WORKER_SHUTDOWN_CHANNEL = 'sync-worker-shutdown'

/** "drain" asks the worker to finish its current work, "drained" reports that it has. `id` connects the two. */
export interface SyncWorkerShutdown {
  id: number
  phase: 'drain' | 'drained'
}
