/** The IPC channels between the main process and the sync worker, the process that exchanges data with the web service. */

/** A value that the sync worker reads at its start. It's false if a newer sync worker has replaced this one, which then does nothing. */
export const SYNC_WORKER_STARTED_CHANNEL = 'sync-worker-started'
/** Tells the main process that the sync worker now accepts requests. */
export const SYNC_WORKER_READY_CHANNEL = 'sync-worker-ready'
/** Tells the main process that the sync worker couldn't start. */
export const SYNC_WORKER_FAILED_CHANNEL = 'sync-worker-failed'
/** Carries a `SyncWorkerShutdown` in both directions. */
export const SYNC_WORKER_SHUTDOWN_CHANNEL = 'sync-worker-shutdown'

/** Ends the sync worker's work: "drain" asks it to finish what it's doing, "drained" reports that it has. Both have the same `id`. */
export interface SyncWorkerShutdown {
  id: number
  phase: 'drain' | 'drained'
}
