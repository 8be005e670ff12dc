import { type Clock, systemClock } from '../../core/clock'
import { DisposerBag } from '../../core/disposer-bag'
import { SYNC_WORKER_SHUTDOWN_CHANNEL, type SyncWorkerShutdown } from '../../core/sync-worker-channels'
import type { Ipc } from '../../platform/main/ipc'
import type { Window } from '../../platform/main/window'

/** Milliseconds that the sync worker has to finish its jobs. After that, its process is killed. */
const deadline = 30_000

/** How the sync worker has ended. "closed": by itself, or it didn't exist. "deadline": it took too long and was killed. */
type Outcome = 'drained' | 'closed' | 'deadline' | 'cancelled'

export interface SyncWorkerDrain {
  readonly ended: Promise<Outcome>
  cancelWait(): void
}

let count = 0

/**
 * Asks the sync worker to finish its jobs before its window is closed. A worker that is still starting is asked as soon as it's ready. One
 * that takes too long is killed.
 */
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
  const ended = new Promise<Outcome>((resolve) => {
    const end = (outcome: Outcome) => {
      listening.dispose()
      resolve(outcome)
    }
    cancelWait = () => end('cancelled')
    const closed = () => end('closed')
    worker.once('ended', closed)
    listening.add(
      () => worker.off('ended', closed),
      clock.after(deadline, () => {
        end('deadline')
        // The sync worker doesn't answer. Waiting for it would only delay the end of the application further.
        worker.kill()
      }),
      ipc.on(SYNC_WORKER_SHUTDOWN_CHANNEL, (from, message: SyncWorkerShutdown) => {
        if (from === worker && message.id === id && message.phase === 'drained') end('drained')
      }),
    )
    worker.send(SYNC_WORKER_SHUTDOWN_CHANNEL, { id, phase: 'drain' } satisfies SyncWorkerShutdown)
  })
  return { ended, cancelWait }
}
