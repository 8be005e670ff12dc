import type { Clock } from '../../core/clock'
import type { Ipc } from '../../platform/ipc'
import type { Window } from '../../platform/window'

export interface SyncWorkerDrain {
  /** "closed" also when there's no worker, or when it ended; "deadline" after 30 s. */
  readonly ended: Promise<'drained' | 'closed' | 'deadline' | 'cancelled'>
  cancelWait(): void
}

/** Asks the sync worker to finish what it has begun. */
export function drainSyncWorker(_window: Window | undefined, _ipc: Pick<Ipc, 'on'>, _clock?: Clock): SyncWorkerDrain {
  throw new Error('not built yet')
}
