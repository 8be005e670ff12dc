import { type Clock, systemClock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import { SYNC_WORKER_SHUTDOWN_CHANNEL, type SyncWorkerShutdown } from '../../core/sync-worker-channels'
import type { Ipc } from '../../platform/ipc'
import type { Window } from '../../platform/window'

/** In milliseconds. */
const deadline = 30_000

export interface SyncWorkerDrain {
  /** "closed" when the worker has ended, or when there was none; "deadline" after 30 s. */
  readonly ended: Promise<'drained' | 'closed' | 'deadline' | 'cancelled'>
  cancelWait(): void
}

let count = 0

/** Asks the sync worker to finish what it has begun. One that still starts does so when it's ready. */
export function drainSyncWorker(
  window: Pick<Window, 'document'> | undefined,
  ipc: Pick<Ipc, 'on'>,
  clock: Clock = systemClock,
): SyncWorkerDrain {
  const worker = window?.document
  if (!worker || worker.ended) return { ended: Promise.resolve('closed'), cancelWait: () => {} }
  const id = ++count
  const listening = new DisposerBag()
  let cancelWait!: () => void
  const ended = new Promise<'drained' | 'closed' | 'deadline' | 'cancelled'>((resolve) => {
    cancelWait = () => resolve('cancelled')
    const closed = () => resolve('closed')
    worker.once('ended', closed)
    listening.add(
      () => worker.off('ended', closed),
      clock.after(deadline, () => resolve('deadline')),
      ipc.on(SYNC_WORKER_SHUTDOWN_CHANNEL, (from, message: SyncWorkerShutdown) => {
        if (from === worker && message.id === id && message.phase === 'drained') resolve('drained')
      }),
    )
    worker.send(SYNC_WORKER_SHUTDOWN_CHANNEL, { id, phase: 'drain' } satisfies SyncWorkerShutdown)
  }).finally(() => listening.dispose())
  return { ended, cancelWait }
}
