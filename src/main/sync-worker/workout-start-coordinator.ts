import type { MainMessageBus } from '../../core/bus/main-message-bus'
import type { Clock } from '../../core/clock'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { Ipc } from '../../platform/ipc'
import type { Window } from '../../platform/window'

/** Lets a workout start whatever the sync worker does, and brings the worker back when nobody rides. */
export class WorkoutStartCoordinator {
  constructor(_messageBus: MainMessageBus, _ipc: Pick<Ipc, 'on' | 'atStart'>, _log: TaggedLogger, _clock?: Clock) {}

  /** For a window that the bus has attached. Answers what loads it for the first time, once its predecessors are done. */
  attach(_window: Window, _load: () => void): () => void {
    throw new Error('not built yet')
  }

  /** No worker comes back until the next `attach`. */
  stop() {}
}
